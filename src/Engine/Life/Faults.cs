using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Knows which faults come in every frame, as most do that come in one. Such a fault is only worth telling in the first of them, and
/// again after a frame without it.
/// </summary>
public static class Faults
{
    const int Many = 100;

    /// <summary>The first frame of each fault's row, and the last one so far.</summary>
    static readonly Dictionary<string, (int First, int Last)> rows = [];

    /// <param name="text">What makes it the same fault.</param>
    public static bool IsNew(string text)
    {
        int frame = Time.frameCount;
        lock (rows)
        {
            if (rows.Count > Many)
                foreach (var (known, row) in rows)
                    if (frame - row.Last is not (0 or 1))
                        rows.Remove(known);
            ref var found = ref CollectionsMarshal.GetValueRefOrAddDefault(rows, text, out bool isKnown);
            found = (isKnown && frame - found.Last is 0 or 1 ? found.First : frame, frame);
            return found.First == frame;
        }
    }
}
