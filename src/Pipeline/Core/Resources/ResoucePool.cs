namespace NimbraRenderer;

/// <summary>
/// Textures or buffers that a camera has no use for at the moment. Whoever needs one of the same description gets the one
/// that came back last; one that nobody has wanted for some frames is freed.
/// </summary>
abstract class ResoucePool<TDesc, TGraphic>
    where TDesc : struct, IEquatable<TDesc>
    where TGraphic : Engine.Object
{
    public const int MaxLifeCount = 10;

    // In the order in which they came back.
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

    /// <summary>Frees what has waited for too long, after each frame that counts for that.</summary>
    public void CollectAndClear()
    {
        int old = 0;
        while (old < unused.Count && frame - unused[old].Frame > MaxLifeCount)
            Engine.Object.Destroy(unused[old++].Resource);
        unused.RemoveRange(0, old);
        frame++;
    }

    /// <summary>Frees everything that waits.</summary>
    public void CleanUp()
    {
        foreach (var (_, resource, _) in unused)
            Engine.Object.Destroy(resource);
        unused.Clear();
    }

    protected abstract TGraphic Make(in TDesc description);
}
