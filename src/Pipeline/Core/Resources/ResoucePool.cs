namespace NimbraRenderer;

/// <summary>
/// A pool of a camera's unused textures or buffers. Borrowing returns the most recently returned resource with the same
/// description. Resources that stay unused for <see cref="MaxLifeCount"/> frames are destroyed.
/// </summary>
abstract class ResoucePool<TDesc, TGraphic>
    where TDesc : struct, IEquatable<TDesc>
    where TGraphic : Engine.Object
{
    public const int MaxLifeCount = 10;

    // The unused resources, in the order in which they were returned.
    readonly List<(TDesc Description, TGraphic Resource, int Frame)> unused = [];
    int frame;

    public TGraphic Borrow(in TDesc description)
    {
        for (int i = unused.Count - 1; i >= 0; i--)
        {
            if (!unused[i].Description.Equals(description))
                continue;
            TGraphic resource = unused[i].Resource;
            unused.RemoveAt(i);
            return resource;
        }
        return Make(description);
    }

    public void GiveBack(in TDesc description, TGraphic resource) => unused.Add((description, resource, frame));

    /// <summary>Destroys resources that were unused for too long. Call this after each complete frame.</summary>
    public void CollectAndClear()
    {
        int old = 0;
        while (old < unused.Count && frame - unused[old].Frame > MaxLifeCount)
            Engine.Object.Destroy(unused[old++].Resource);
        unused.RemoveRange(0, old);
        frame++;
    }

    /// <summary>Destroys all unused resources.</summary>
    public void CleanUp()
    {
        foreach (var (_, resource, _) in unused)
            Engine.Object.Destroy(resource);
        unused.Clear();
    }

    protected abstract TGraphic Make(in TDesc description);
}
