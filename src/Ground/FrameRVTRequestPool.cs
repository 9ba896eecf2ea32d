namespace NimbraRenderer.RVT;

/// <summary>Requests that are good until the system has answered them. Volumes without requests of their own take them here.</summary>
public sealed class FrameRVTRequestPool
{
    const int Size = 1024;

    readonly RVTRequest[] pool = new RVTRequest[Size];
    int allocated;

    /// <summary>Null when there are no more. The caller then does without, and asks again in the next frame.</summary>
    public RVTRequest? Allocate() => allocated < Size ? pool[allocated++] ??= new() : null;

    /// <summary>Takes all of them back.</summary>
    public void Free()
    {
        foreach (RVTRequest request in pool.AsSpan(0, allocated))
            (request.mat, request.normalMap, request.mesh) = (null, null, null);
        allocated = 0;
    }
}
