using Engine;

namespace Tables;

/// <summary>
/// Noise in which every value is as far as possible from its like, so that the eye sees no clumps. A few dots are spread out by
/// moving the one in the thickest crowd into the largest gap; then dots are taken away and added in that same order, and each place
/// gets the number at which its dot came. The noise repeats without a seam.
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

    /// <summary>The dot in the thickest crowd, or the free place in the largest gap.</summary>
    static int Extreme(bool[] dots, float[] crowd, bool amongDots)
    {
        int best = -1;
        for (int i = 0; i < Count; i++)
            if (dots[i] == amongDots && (best < 0 || (amongDots ? crowd[i] > crowd[best] : crowd[i] < crowd[best])))
                best = i;
        return best;
    }
}
