namespace NimbraRenderer;

/// <summary>
/// A pool of a camera's unused textures or buffers. Borrowing returns the most recently returned resource with the same
/// description. Resources that stay unused for more than <see cref="MaxLifeCount"/> frames are destroyed.
/// </summary>
abstract class ResoucePool<TDesc, TGraphic>
    where TDesc : struct, IEquatable<TDesc>
    where TGraphic : Engine.Object
{
    public const int MaxLifeCount = 10;

    // The unused resources, in the order in which they were returned.
    readonly List<(TDesc Description, TGraphic Resource, int Frame)> unusedResources = [];
    int frame;

    public TGraphic Borrow(in TDesc description)
    {
        for (int i = unusedResources.Count - 1; i >= 0; i--)
        {
            if (!unusedResources[i].Description.Equals(description))
                continue;
            TGraphic resource = unusedResources[i].Resource;
            unusedResources.RemoveAt(i);
            return resource;
        }
        return Create(description);
    }

    public void Return(in TDesc description, TGraphic resource) => unusedResources.Add((description, resource, frame));

    /// <summary>Destroys resources that were unused for too long. Call this after each complete frame.</summary>
    public void CollectAndClear()
    {
        int expiredCount = 0;
        while (expiredCount < unusedResources.Count && frame - unusedResources[expiredCount].Frame > MaxLifeCount)
            Engine.Object.Destroy(unusedResources[expiredCount++].Resource);
        unusedResources.RemoveRange(0, expiredCount);
        frame++;
    }

    /// <summary>Destroys all unused resources.</summary>
    public void CleanUp()
    {
        foreach (var (_, resource, _) in unusedResources)
            Engine.Object.Destroy(resource);
        unusedResources.Clear();
    }

    protected abstract TGraphic Create(in TDesc description);
}
