using Engine;

namespace SampleScene.Textures;

/// <summary>What a texture shows at one point.</summary>
struct Texel
{
    /// <summary>As seen on the screen; the alpha cuts leaves out.</summary>
    public Color Color;

    /// <summary>In parts of the texture's width.</summary>
    public float Height;
    public float Smoothness;
    public float Metallic;

    /// <summary>How much light reaches the point, 1 in the open.</summary>
    public float Occlusion;
}

/// <summary>The pictures that make up a surface, all of one size with the first row at the bottom.</summary>
sealed class Surface
{
    readonly Texel[] texels;

    public Surface(string name, int size, Func<float, float, Texel> paint)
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
                    texels[y * size + x] = paint((x + 0.5f) / size, (y + 0.5f) / size);
            }
        );
    }

    public string Name { get; }
    public int Size { get; }

    public Color[] Colors => Array.ConvertAll(texels, texel => texel.Color);

    /// <summary>The mean light of what is opaque.</summary>
    public float Brightness => texels.Where(texel => texel.Color.a > 0.5f).Average(texel => Light(texel.Color));

    public Color ColorAt(float u, float v) => texels[(int)(v * Size) * Size + (int)(u * Size)].Color;

    /// <summary>Red metallic, green occlusion, alpha smoothness.</summary>
    public Color[] Masks => Array.ConvertAll(texels, texel => new Color(texel.Metallic, texel.Occlusion, 0f, texel.Smoothness));

    /// <summary>The directions that follow from the heights, as colours.</summary>
    public Color[] Normals
    {
        get
        {
            var normals = new Color[texels.Length];
            for (int y = 0; y < Size; y++)
            {
                for (int x = 0; x < Size; x++)
                {
                    float slopeX = (HeightAt(x + 1, y) - HeightAt(x - 1, y)) * Size * 0.5f;
                    float slopeY = (HeightAt(x, y + 1) - HeightAt(x, y - 1)) * Size * 0.5f;
                    Vector3 normal = new Vector3(-slopeX, -slopeY, 1f).normalized;
                    normals[y * Size + x] = new(normal.x * 0.5f + 0.5f, normal.y * 0.5f + 0.5f, normal.z * 0.5f + 0.5f);
                }
            }
            return normals;
        }
    }

    /// <summary>
    /// How bright four surfaces are, each in a channel of its own, where 0.5 is as bright as what lies around. Wide patches would be seen to
    /// repeat themselves from afar.
    /// </summary>
    public static Color[] Details(Surface[] surfaces)
    {
        float[][] channels = Array.ConvertAll(surfaces, surface => surface.Details());
        var packed = new Color[channels[0].Length];
        for (int i = 0; i < packed.Length; i++)
            packed[i] = new(channels[0][i], channels[1][i], channels[2][i], channels[3][i]);
        return packed;
    }

    /// <summary>The x and y of the directions of two surfaces.</summary>
    public static Color[] Slopes(Surface first, Surface second) =>
        [.. first.Normals.Zip(second.Normals, (a, b) => new Color(a.r, a.g, b.r, b.g))];

    float[] Details()
    {
        float[] light = Array.ConvertAll(texels, texel => Light(texel.Color));
        float[] around = light;
        // Once along the rows and once along the columns, twice each.
        for (int i = 0; i < 4; i++)
            around = MeanOfRows(around);
        return [.. light.Zip(around, (own, mean) => 0.5f * own / mean)];
    }

    /// <summary>The mean of the texels beside each one in its row. Rows become columns.</summary>
    float[] MeanOfRows(float[] values)
    {
        int reach = Size / 32;
        var means = new float[values.Length];
        for (int i = 0; i < values.Length; i++)
        {
            float sum = 0f;
            for (int x = i % Size - reach; x <= i % Size + reach; x++)
                sum += values[i / Size * Size + (x + Size) % Size];
            means[i % Size * Size + i / Size] = sum / (2 * reach + 1);
        }
        return means;
    }

    static float Light(Color color) => color.linear.r * 0.3f + color.linear.g * 0.6f + color.linear.b * 0.1f;

    float HeightAt(int x, int y) => texels[(y + Size) % Size * Size + (x + Size) % Size].Height;
}
