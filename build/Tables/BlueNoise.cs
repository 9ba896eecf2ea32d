using Engine;

namespace Tables;

/// <summary>
/// Creates blue noise, in which similar values are as far apart as possible, so that no clusters are visible. The
/// void-and-cluster method spreads some dots by moving the dot in the densest cluster into the largest gap. Then dots are
/// removed and added in this order, and each pixel gets the rank of its dot. The texture tiles seamlessly.
/// </summary>
static class BlueNoise
{
    const int Size = 64;
    const int Count = Size * Size;
    const float Reach = 1.9f;

    public static Texture2D Make()
    {
        int[] ranks = Rank();
        var texture = new Texture2D(Size, Size, GraphicsFormat.R8_UNorm)
        {
            filterMode = FilterMode.Point,
            wrapMode = TextureWrapMode.Repeat,
        };
        texture.SetPixels(Array.ConvertAll(ranks, rank => new Color((rank * 256 / Count) / 255f, 0f, 0f)));
        return texture;
    }

    static int[] Rank()
    {
        var random = new System.Random(1);
        var dots = new bool[Count];
        var crowd = new float[Count];
        int first = Count / 10;
        for (int placed = 0; placed < first; )
        {
            int at = random.Next(Count);
            if (dots[at])
                continue;
            Set(dots, crowd, at, true);
            placed++;
        }
        while (true)
        {
            int crowded = Extreme(dots, crowd, true);
            Set(dots, crowd, crowded, false);
            int gap = Extreme(dots, crowd, false);
            Set(dots, crowd, gap, true);
            if (gap == crowded)
                break;
        }
        var ranks = new int[Count];
        var (restDots, restCrowd) = ((bool[])dots.Clone(), (float[])crowd.Clone());
        for (int rank = first - 1; rank >= 0; rank--)
        {
            int at = Extreme(restDots, restCrowd, true);
            Set(restDots, restCrowd, at, false);
            ranks[at] = rank;
        }
        for (int rank = first; rank < Count; rank++)
        {
            int at = Extreme(dots, crowd, false);
            Set(dots, crowd, at, true);
            ranks[at] = rank;
        }
        return ranks;
    }

    static void Set(bool[] dots, float[] crowd, int at, bool on)
    {
        dots[at] = on;
        for (int i = 0; i < Count; i++)
        {
            int x = Math.Abs(i % Size - at % Size);
            int y = Math.Abs(i / Size - at / Size);
            (x, y) = (Math.Min(x, Size - x), Math.Min(y, Size - y));
            crowd[i] += (on ? 1f : -1f) * MathF.Exp(-(x * x + y * y) / (2f * Reach * Reach));
        }
    }

    /// <summary>Returns the index of the dot in the densest cluster, or of the free pixel in the largest gap.</summary>
    static int Extreme(bool[] dots, float[] crowd, bool amongDots)
    {
        int best = -1;
        for (int i = 0; i < Count; i++)
            if (dots[i] == amongDots && (best < 0 || (amongDots ? crowd[i] > crowd[best] : crowd[i] < crowd[best])))
                best = i;
        return best;
    }
}
