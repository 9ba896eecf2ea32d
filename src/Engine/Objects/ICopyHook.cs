namespace Engine;

/// <summary>
/// Implemented by components whose copies must take over more than the stored fields, such as the state of a running animation.
/// </summary>
public interface ICopyHook
{
    /// <summary>
    /// Called on the copy of a component when its scene object is copied, but not by
    /// <see cref="SceneObject.AddComponentCopy{T}"/>. The fields of all copied components are already set, but the copies are
    /// not in a scene yet.
    /// </summary>
    void OnCopied(Component original, CopyMap copies);
}
