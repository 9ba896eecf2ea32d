using Engine;
using SampleScene.Textures;
using TerrainTiles;

namespace SampleScene.OpenWorld;

/// <summary>
/// The shape of the open-world terrain: a river flows through a valley into a lake, between hills that rise to bare mountains.
/// All water is at <see cref="WaterLevel"/>.
/// </summary>
sealed class Relief
{
    public const int Size = 2048;
    public const float WaterLevel = 20f;

    /// <summary>The distance by which tiles extend beyond the edge of the terrain.</summary>
    const int Margin = TerrainLayout.Border << TerrainLayout.Levels - 1;
    const int SamplesPerSide = Size + 2 * Margin + 1;

    /// <summary>The size of the largest hills.</summary>
    const float HillSize = 520f;

    public static readonly TerrainLayout ChunkLayout = new(
        ChunksPerSide: 16,
        ChunkSize: 128,
        HeightMapSize: 129,
        HeightScale: 200f
    );
    public static readonly Vector2 Lake = new(690f, 560f);

    /// <summary>The heights, one per meter, row by row.</summary>
    readonly float[] heights = new float[SamplesPerSide * SamplesPerSide];

    public Relief() =>
        Parallel.For(
            0,
            SamplesPerSide,
            row =>
            {
                for (int column = 0; column < SamplesPerSide; column++)
                    heights[row * SamplesPerSide + column] = GetNaturalHeight(column - Margin, row - Margin);
            }
        );

    /// <summary>Returns the height at integer coordinates, which can be slightly outside the terrain.</summary>
    public float GetSample(int x, int z) => heights[(z + Margin) * SamplesPerSide + x + Margin];

    public float GetHeight(float x, float z)
    {
        float column = Math.Clamp(x + Margin, 0f, SamplesPerSide - 1.001f);
        float row = Math.Clamp(z + Margin, 0f, SamplesPerSide - 1.001f);
        int index = (int)row * SamplesPerSide + (int)column;
        float front = Mathf.Lerp(heights[index], heights[index + 1], column % 1f);
        float back = Mathf.Lerp(heights[index + SamplesPerSide], heights[index + SamplesPerSide + 1], column % 1f);
        return Mathf.Lerp(front, back, row % 1f);
    }

    public Vector3 GetNormal(float x, float z) =>
        new Vector3(GetHeight(x - 1f, z) - GetHeight(x + 1f, z), 2f, GetHeight(x, z - 1f) - GetHeight(x, z + 1f)).normalized;

    /// <summary>
    /// Levels building sites. The terrain within the given distance gets the height of the nearest point, and a slope with the
    /// width <paramref name="slopeWidth"/> surrounds this area.
    /// </summary>
    public void Level(IEnumerable<Vector3> points, float distance, float slopeWidth)
    {
        var leveledSamples = new Dictionary<int, (float distance, float height)>();
        foreach (Vector3 point in points)
        {
            int radius = (int)MathF.Ceiling(distance + slopeWidth);
            for (int row = -radius; row <= radius; row++)
            {
                for (int column = -radius; column <= radius; column++)
                {
                    var (x, z) = ((int)point.x + column + Margin, (int)point.z + row + Margin);
                    float pointDistance = new Vector2(x - Margin - point.x, z - Margin - point.z).magnitude;
                    bool isInside =
                        x is >= 0 and < SamplesPerSide && z is >= 0 and < SamplesPerSide && pointDistance < distance + slopeWidth;
                    if (
                        isInside
                        && (
                            !leveledSamples.TryGetValue(z * SamplesPerSide + x, out var nearest)
                            || pointDistance < nearest.distance
                        )
                    )
                        leveledSamples[z * SamplesPerSide + x] = (pointDistance, point.y);
                }
            }
        }
        foreach (var (index, (pointDistance, height)) in leveledSamples)
            heights[index] = Mathf.Lerp(
                height,
                heights[index],
                SurfaceTextures.SmoothStep(distance, distance + slopeWidth, pointDistance)
            );
    }

    /// <summary>Returns the natural height, without building sites.</summary>
    static float GetNaturalHeight(float x, float z)
    {
        float variation = (Noise.GetFractal(x / Size, z / Size, 9, 4, 501) - 0.5f) * 190f;
        float toLake = (new Vector2(x, z) - Lake).magnitude;
        float toRiver = z > Lake.y ? GetDistanceToRiver(x, z) : toLake;
        float fromValley = toRiver + variation;
        float mountainFraction = SurfaceTextures.SmoothStep(110f, 800f, fromValley);
        float height = WaterLevel + 3f + SurfaceTextures.SmoothStep(20f, 300f, fromValley) * 7f;
        height +=
            (0.16f + mountainFraction)
            * GetErodedNoise(x / HillSize, z / HillSize)
            * 140f
            * SurfaceTextures.SmoothStep(20f, 280f, fromValley);
        // Limit the peaks to the maximum height of the file format.
        height = height < 150f ? height : 150f + 45f * (1f - MathF.Exp((150f - height) / 45f));

        // Both beds fall slowly, so that the depth of the water is visible.
        float shore = toLake + variation * 0.9f;
        height = Mathf.Lerp(
            height,
            WaterLevel - 0.6f - 11f * SurfaceTextures.SmoothStep(190f, 60f, shore),
            SurfaceTextures.SmoothStep(250f, 185f, shore)
        );
        if (z > Lake.y)
            height = Mathf.Lerp(
                height,
                MathF.Min(height, WaterLevel - 2.4f),
                SurfaceTextures.SmoothStep(24f, 7f, toRiver + variation * 0.06f)
            );
        return height;
    }

    /// <summary>Returns the distance to the river north of the lake. The river enters the lake in a straight line.</summary>
    static float GetDistanceToRiver(float x, float z)
    {
        float riverPosition = z - Lake.y;
        float riverOffset = 120f * (1f - MathF.Cos(riverPosition * 0.0047f)) - 34f * (1f - MathF.Cos(riverPosition * 0.0151f));
        float riverSlope =
            120f * 0.0047f * MathF.Sin(riverPosition * 0.0047f) - 34f * 0.0151f * MathF.Sin(riverPosition * 0.0151f);
        return MathF.Abs(x - Lake.x - riverOffset) / MathF.Sqrt(1f + riverSlope * riverSlope);
    }

    /// <summary>
    /// Returns noise from 0 to about 1, whose higher octaves are weaker on steep slopes. This looks like erosion.
    /// </summary>
    static float GetErodedNoise(float x, float z)
    {
        float sum = 0f;
        float amplitude = 0.75f;
        Vector2 slope = default;
        for (int i = 0; i < 9; i++)
        {
            var (height, gradient) = GetNoise(x, z, 511 + i);
            slope += gradient;
            sum += amplitude * height / (1f + slope.sqrMagnitude);
            amplitude *= 0.5f;
            // Rotate the octaves, so that their grids are not aligned.
            (x, z) = (1.6f * x - 1.2f * z, 1.2f * x + 1.6f * z);
        }
        return sum;
    }

    /// <summary>Returns noise from 0 to 1 with one cell per unit, and its gradient.</summary>
    static (float height, Vector2 gradient) GetNoise(float x, float z, int seed)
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
        Vector2 gradient = new(6f * u * (1f - u) * (b + d * t), 6f * v * (1f - v) * (c + d * s));
        return (a + b * s + c * t + d * s * t, gradient);
    }
}
