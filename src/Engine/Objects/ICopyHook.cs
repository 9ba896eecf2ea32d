namespace Engine;

/// <summary>
/// Implemented by components with a state that the stored fields do not contain, such as an unfinished process, but that copies
/// must take over.
/// </summary>
public interface ICopyHook
{
    /// <summary>Called on the copy of a component. All copied objects have their fields, but are not in a scene yet.</summary>
    void OnCopied(Component original, CopyMap copies);
}
