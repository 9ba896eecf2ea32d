using Engine;

namespace SampleScene.Textures;

/// <summary>The properties of a surface at a single texel.</summary>
struct Texel
{
    /// <summary>
    /// The sRGB color. The alpha channel is the opacity, or the encoded height in the color map of the terrain.
    /// </summary>
    public Color Color;

    /// <summary>The height as a fraction of the texture's width.</summary>
    public float Height;
    public float Smoothness;
    public float Metallic;

    /// <summary>The fraction of the ambient light that reaches the point.</summary>
    public float Occlusion;
}

/// <summary>The texels of a surface, from which its textures are created. The first row is at the bottom.</summary>
sealed class SurfaceTexels
{
    readonly Texel[] texels;

    public SurfaceTexels(string name, int size, Func<float, float, Texel> getTexel)
    {
        Name = name;
        Size = size;
        texels = new Texel[size * size];
        Parallel.For(
            0,
            size,
            y =>
            {
                for (int x = 0; x < size; x++)
                    texels[y * size + x] = getTexel((x + 0.5f) / size, (y + 0.5f) / size);
            }
        );
    }

    public string Name { get; }
    public int Size { get; }

    public Color[] Colors => Array.ConvertAll(texels, texel => texel.Color);

    /// <summary>Gets the average brightness of the opaque texels.</summary>
    public float Brightness => texels.Where(texel => texel.Color.a > 0.5f).Average(texel => GetBrightness(texel.Color));

    public Color GetColor(float u, float v) => texels[(int)(v * Size) * Size + (int)(u * Size)].Color;

    /// <summary>Gets the mask texture: metallic in the red channel, occlusion in green and smoothness in alpha.</summary>
    public Color[] Masks => Array.ConvertAll(texels, texel => new Color(texel.Metallic, texel.Occlusion, 0f, texel.Smoothness));

    /// <summary>Gets the normal map, which is calculated from the heights.</summary>
    public Color[] Normals
    {
        get
        {
            var normals = new Color[texels.Length];
            for (int y = 0; y < Size; y++)
            {
                for (int x = 0; x < Size; x++)
                {
                    float slopeX = (GetHeight(x + 1, y) - GetHeight(x - 1, y)) * Size * 0.5f;
                    float slopeY = (GetHeight(x, y + 1) - GetHeight(x, y - 1)) * Size * 0.5f;
                    Vector3 normal = new Vector3(-slopeX, -slopeY, 1f).normalized;
                    normals[y * Size + x] = new(normal.x * 0.5f + 0.5f, normal.y * 0.5f + 0.5f, normal.z * 0.5f + 0.5f);
                }
            }
            return normals;
        }
    }

    /// <summary>
    /// Returns the relative brightness of four surfaces, one per channel. 0.5 is the average brightness of the surroundings.
    /// Large patches are removed, because their repetition would be visible at a distance.
    /// </summary>
    public static Color[] GetDetails(SurfaceTexels[] surfaces)
    {
        float[][] channels = Array.ConvertAll(surfaces, surface => surface.GetDetails());
        var packed = new Color[channels[0].Length];
        for (int i = 0; i < packed.Length; i++)
            packed[i] = new(channels[0][i], channels[1][i], channels[2][i], channels[3][i]);
        return packed;
    }

    /// <summary>Returns the x and y components of the normals of two surfaces.</summary>
    public static Color[] GetSlopes(SurfaceTexels first, SurfaceTexels second) =>
        [.. first.Normals.Zip(second.Normals, (a, b) => new Color(a.r, a.g, b.r, b.g))];

    float[] GetDetails()
    {
        float[] light = Array.ConvertAll(texels, texel => GetBrightness(texel.Color));
        float[] blurred = light;
        // Blur the rows and the columns, twice each.
        for (int i = 0; i < 4; i++)
            blurred = BlurRows(blurred);
        return [.. light.Zip(blurred, (value, mean) => 0.5f * value / mean)];
    }

    /// <summary>Returns the average of the neighboring texels in the same row. The result is transposed.</summary>
    float[] BlurRows(float[] values)
    {
        int radius = Size / 32;
        var means = new float[values.Length];
        for (int i = 0; i < values.Length; i++)
        {
            float sum = 0f;
            for (int x = i % Size - radius; x <= i % Size + radius; x++)
                sum += values[i / Size * Size + (x + Size) % Size];
            means[i % Size * Size + i / Size] = sum / (2 * radius + 1);
        }
        return means;
    }

    static float GetBrightness(Color color) => color.linear.r * 0.3f + color.linear.g * 0.6f + color.linear.b * 0.1f;

    float GetHeight(int x, int y) => texels[(y + Size) % Size * Size + (x + Size) % Size].Height;
}
