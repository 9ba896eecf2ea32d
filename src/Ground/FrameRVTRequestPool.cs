namespace NimbraRenderer.RVT;

/// <summary>
/// A pool of page requests for volumes that do not allocate their own requests. The requests are valid until the
/// <see cref="VirtualTextureSystem"/> has processed them.
/// </summary>
public sealed class FrameRVTRequestPool
{
    const int Capacity = 1024;

    readonly RVTRequest[] requests = new RVTRequest[Capacity];
    int allocatedCount;

    /// <summary>
    /// Returns a request, or null if the pool is exhausted. The caller then has to repeat the request in the next frame.
    /// </summary>
    public RVTRequest? Allocate() => allocatedCount < Capacity ? requests[allocatedCount++] ??= new() : null;

    /// <summary>Returns all requests to the pool.</summary>
    public void Free()
    {
        foreach (RVTRequest request in requests.AsSpan(0, allocatedCount))
            (request.mat, request.normalMap, request.mesh) = (null, null, null);
        allocatedCount = 0;
    }
}
