namespace Engine;

/// <summary>For components that can be in the middle of something when their object is copied, of which the stored fields tell nothing.</summary>
public interface ICopyHook
{
    /// <summary>This component is a copy. All that was copied with it has its fields, and is in no scene yet.</summary>
    void CopiedFrom(Component original, CopiedObjects copies);
}
