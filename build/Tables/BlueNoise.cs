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
    const float FilterRadius = 1.9f;

    public static Texture2D CreateTexture()
    {
        int[] ranks = CalculateRanks();
        var texture = new Texture2D(Size, Size, GraphicsFormat.R8_UNorm)
        {
            filterMode = FilterMode.Point,
            wrapMode = TextureWrapMode.Repeat,
        };
        texture.SetPixels(Array.ConvertAll(ranks, rank => new Color((rank * 256 / Count) / 255f, 0f, 0f)));
        return texture;
    }

    static int[] CalculateRanks()
    {
        var random = new System.Random(1);
        var dots = new bool[Count];
        var density = new float[Count];
        int initialCount = Count / 10;
        for (int dotCount = 0; dotCount < initialCount; )
        {
            int index = random.Next(Count);
            if (dots[index])
                continue;
            SetDot(dots, density, index, true);
            dotCount++;
        }
        while (true)
        {
            int cluster = FindExtreme(dots, density, true);
            SetDot(dots, density, cluster, false);
            int gap = FindExtreme(dots, density, false);
            SetDot(dots, density, gap, true);
            if (gap == cluster)
                break;
        }
        var ranks = new int[Count];
        var (remainingDots, remainingDensity) = ((bool[])dots.Clone(), (float[])density.Clone());
        for (int rank = initialCount - 1; rank >= 0; rank--)
        {
            int index = FindExtreme(remainingDots, remainingDensity, true);
            SetDot(remainingDots, remainingDensity, index, false);
            ranks[index] = rank;
        }
        for (int rank = initialCount; rank < Count; rank++)
        {
            int index = FindExtreme(dots, density, false);
            SetDot(dots, density, index, true);
            ranks[index] = rank;
        }
        return ranks;
    }

    static void SetDot(bool[] dots, float[] density, int index, bool isDot)
    {
        dots[index] = isDot;
        for (int i = 0; i < Count; i++)
        {
            int x = Math.Abs(i % Size - index % Size);
            int y = Math.Abs(i / Size - index / Size);
            (x, y) = (Math.Min(x, Size - x), Math.Min(y, Size - y));
            density[i] += (isDot ? 1f : -1f) * MathF.Exp(-(x * x + y * y) / (2f * FilterRadius * FilterRadius));
        }
    }

    /// <summary>Returns the index of the dot in the densest cluster, or of the free pixel in the largest gap.</summary>
    static int FindExtreme(bool[] dots, float[] density, bool amongDots)
    {
        int best = -1;
        for (int i = 0; i < Count; i++)
            if (dots[i] == amongDots && (best < 0 || (amongDots ? density[i] > density[best] : density[i] < density[best])))
                best = i;
        return best;
    }
}
