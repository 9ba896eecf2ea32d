using Engine;
using LandTiles;
using SampleScene.Textures;

namespace SampleScene.WideLand;

/// <summary>
/// The lie of the wide land: a river comes down a valley into a lake, with hills on both sides that rise to bare mountains. Water stands
/// at <see cref="WaterLevel"/> everywhere.
/// </summary>
sealed class Relief
{
    public const int Size = 2048;
    public const float WaterLevel = 20f;

    /// <summary>Tiles reach that far beyond the edge of the land.</summary>
    const int Margin = LandCut.Border << LandCut.Levels - 1;
    const int Side = Size + 2 * Margin + 1;

    /// <summary>How wide the largest hills are.</summary>
    const float HillSize = 520f;

    public static readonly LandCut Cut = new(ChunksPerSide: 16, ChunkSize: 128, HeightMapSize: 129, HeightScale: 200f);
    public static readonly Vector2 Lake = new(690f, 560f);

    /// <summary>One a metre, row by row.</summary>
    readonly float[] heights = new float[Side * Side];

    public Relief() =>
        Parallel.For(
            0,
            Side,
            row =>
            {
                for (int column = 0; column < Side; column++)
                    heights[row * Side + column] = Lie(column - Margin, row - Margin);
            }
        );

    /// <summary>At a whole metre, which may lie a little outside.</summary>
    public float At(int x, int z) => heights[(z + Margin) * Side + x + Margin];

    public float Height(float x, float z)
    {
        float column = Math.Clamp(x + Margin, 0f, Side - 1.001f);
        float row = Math.Clamp(z + Margin, 0f, Side - 1.001f);
        int corner = (int)row * Side + (int)column;
        float near = Mathf.Lerp(heights[corner], heights[corner + 1], column % 1f);
        float far = Mathf.Lerp(heights[corner + Side], heights[corner + Side + 1], column % 1f);
        return Mathf.Lerp(near, far, row % 1f);
    }

    public Vector3 Normal(float x, float z) =>
        new Vector3(Height(x - 1f, z) - Height(x + 1f, z), 2f, Height(x, z - 1f) - Height(x, z + 1f)).normalized;

    /// <summary>The height before anybody has built there.</summary>
    static float Lie(float x, float z)
    {
        float bends = (Noise.Layers(x / Size, z / Size, 12, 3, 501) - 0.5f) * 130f;
        float toRiver = MathF.Abs(x - RiverAt(z));
        float toLake = (new Vector2(x, z) - Lake).magnitude;
        float fromValley = (z > Lake.y ? MathF.Min(toRiver, toLake) : toLake) + bends;
        float hills = Surfaces.Ramp(90f, 760f, fromValley);
        float height = WaterLevel + 3f + Surfaces.Ramp(20f, 300f, fromValley) * 7f;
        height += (0.25f + hills) * Eroded(x / HillSize, z / HillSize) * 125f * Surfaces.Ramp(30f, 260f, fromValley);

        // Both beds fall off slowly, so that the water shows its depth.
        float shore = toLake + bends * 0.5f;
        height = Mathf.Lerp(height, WaterLevel - 11f * Surfaces.Ramp(215f, 60f, shore) - 0.6f, Surfaces.Ramp(255f, 200f, shore));
        if (z > Lake.y)
        {
            float bank = toRiver + bends * 0.06f;
            height = Mathf.Lerp(height, MathF.Min(height, WaterLevel - 2.4f), Surfaces.Ramp(26f, 7f, bank));
        }
        return height;
    }

    static float RiverAt(float z) =>
        Lake.x + 130f * MathF.Sin((z - Lake.y) * 0.0051f) + 34f * MathF.Sin((z - Lake.y) * 0.0143f) + (z - Lake.y) * 0.12f;

    /// <summary>Waves that are smaller where the larger ones are steep, as if rain had washed the slopes: 0 to about 1.</summary>
    static float Eroded(float x, float z)
    {
        float sum = 0f;
        float strength = 0.75f;
        Vector2 slope = default;
        for (int i = 0; i < 9; i++)
        {
            var (height, steepness) = Wave(x, z, 511 + i);
            slope += steepness;
            sum += strength * height / (1f + slope.sqrMagnitude);
            strength *= 0.5f;
            // Turned, so that the waves do not line up.
            (x, z) = (1.6f * x - 1.2f * z, 1.2f * x + 1.6f * z);
        }
        return sum;
    }

    /// <summary>Random hills from 0 to 1, one a unit, and how steep they are.</summary>
    static (float height, Vector2 steepness) Wave(float x, float z, int seed)
    {
        int column = (int)MathF.Floor(x);
        int row = (int)MathF.Floor(z);
        float u = x - column;
        float v = z - row;
        float a = Noise.Hash(column, row, seed);
        float b = Noise.Hash(column + 1, row, seed) - a;
        float c = Noise.Hash(column, row + 1, seed) - a;
        float d = Noise.Hash(column + 1, row + 1, seed) - a - b - c;
        float s = u * u * (3f - 2f * u);
        float t = v * v * (3f - 2f * v);
        Vector2 steepness = new(6f * u * (1f - u) * (b + d * t), 6f * v * (1f - v) * (c + d * s));
        return (a + b * s + c * t + d * s * t, steepness);
    }
}
