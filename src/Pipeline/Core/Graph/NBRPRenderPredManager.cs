namespace NimbraRenderer;

/// <summary>
/// Finds out what "PrePassOut" means to each pass that works on it: the texture that the nearest earlier pass has written
/// and that was created for others to go on with.
/// </summary>
public sealed class NBRPRenderPredManager
{
    readonly HashSet<ResourceProxy> candidates = [];

    public void Register(ResourceProxy handle) => candidates.Add(handle);

    public bool CanBePred(ResourceProxy handle) => candidates.Contains(handle);
}
