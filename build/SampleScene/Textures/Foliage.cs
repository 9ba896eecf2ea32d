using Engine;
using static SampleScene.Textures.Surfaces;

namespace SampleScene.Textures;

/// <summary>Leaves, needles and blades of grass on a transparent ground, painted one over the other.</summary>
static class Foliage
{
    const int Size = 512;

    /// <summary>A handful of twigs full of broad leaves.</summary>
    public static Surface Leaves()
    {
        var random = new Random(7);
        var strokes = new List<Stroke>();
        const int Count = 330;
        for (int i = 0; i < Count; i++)
        {
            float angle = random.NextSingle() * MathF.Tau;
            float radius = MathF.Sqrt(random.NextSingle()) * 0.4f * (0.8f + 0.2f * MathF.Sin(angle * 5f));
            float lean = angle + (random.NextSingle() - 0.5f) * 1.6f;
            strokes.Add(
                new()
                {
                    X = 0.5f + MathF.Cos(angle) * radius,
                    Y = 0.5f + MathF.Sin(angle) * radius,
                    Angle = lean,
                    Length = 0.085f + random.NextSingle() * 0.045f,
                    Width = 0.5f,
                    Tone = random.NextSingle(),
                    Depth = i / (float)Count,
                }
            );
        }
        return Paint("Leaves", strokes, new(0.16f, 0.24f, 0.06f), new(0.43f, 0.54f, 0.18f));
    }

    /// <summary>One flat branch of a fir, its stem running up.</summary>
    public static Surface Needles()
    {
        var random = new Random(8);
        var strokes = new List<Stroke>();
        void Branch(float x, float y, float angle, float length, int depth)
        {
            int count = (int)(length * 150f);
            for (int i = 0; i < count; i++)
            {
                float along = i / (float)count;
                for (int side = -1; side <= 1; side += 2)
                {
                    strokes.Add(
                        new()
                        {
                            X = x + MathF.Cos(angle) * length * along,
                            Y = y + MathF.Sin(angle) * length * along,
                            Angle = angle + side * (0.75f + random.NextSingle() * 0.3f),
                            Length = 0.07f * (1.15f - along * 0.45f),
                            Width = 0.13f,
                            Tone = random.NextSingle() * 0.7f + along * 0.3f,
                            Depth = 0.3f + random.NextSingle() * 0.7f,
                        }
                    );
                }
            }
            if (depth == 0)
                return;
            for (int i = 1; i <= 9; i++)
            {
                float along = i / 10.5f;
                foreach (int side in (int[])[-1, 1])
                {
                    Branch(
                        x + MathF.Cos(angle) * length * along,
                        y + MathF.Sin(angle) * length * along,
                        angle + side * 0.85f,
                        length * 0.48f * (1.05f - along * 0.75f),
                        depth - 1
                    );
                }
            }
        }
        Branch(0.5f, 0.02f, MathF.PI / 2f, 0.9f, 1);
        return Paint("Needles", strokes, new(0.07f, 0.14f, 0.07f), new(0.23f, 0.34f, 0.16f));
    }

    /// <summary>A tuft of high grass that stands on the lower edge.</summary>
    public static Surface Blades()
    {
        var random = new Random(9);
        var strokes = new List<Stroke>();
        for (int i = 0; i < 70; i++)
        {
            float place = random.NextSingle();
            strokes.Add(
                new()
                {
                    X = 0.2f + place * 0.6f,
                    Y = -0.02f,
                    Angle = MathF.PI / 2f + (0.5f - place) * 1.1f + (random.NextSingle() - 0.5f) * 0.35f,
                    Length = 0.5f + random.NextSingle() * 0.45f,
                    Width = 0.028f,
                    Tone = random.NextSingle(),
                    Depth = i / 70f,
                }
            );
        }
        return Paint("Blades", strokes, new(0.2f, 0.28f, 0.08f), new(0.5f, 0.56f, 0.24f));
    }

    static Surface Paint(string name, List<Stroke> strokes, Color dark, Color light)
    {
        strokes.Sort((a, b) => b.Depth.CompareTo(a.Depth));
        Color ground = Mix(dark, light, 0.4f) with { a = 0f };
        return new(
            name,
            Size,
            (u, v) =>
            {
                foreach (Stroke stroke in strokes)
                {
                    if (!stroke.Covers(u, v, out float along, out float across))
                        continue;
                    float rib = Ramp(0.12f, 0.04f, MathF.Abs(across));
                    Color color = Mix(dark, light, stroke.Tone * 0.5f + stroke.Depth * 0.4f + along * 0.15f - rib * 0.15f);
                    return new()
                    {
                        Color = new(color.r, color.g, color.b),
                        Height = stroke.Depth * 0.008f + (1f - MathF.Abs(across)) * 0.004f,
                        Smoothness = 0.3f,
                        Occlusion = 0.45f + 0.55f * stroke.Depth,
                    };
                }
                return new() { Color = ground, Occlusion = 1f };
            }
        );
    }

    /// <summary>A leaf, needle or blade: it begins at a point, runs in a direction and is pointed at its end.</summary>
    struct Stroke
    {
        public float X;
        public float Y;
        public float Angle;
        public float Length;

        /// <summary>The largest width in parts of the length.</summary>
        public float Width;
        public float Tone;

        /// <summary>1 lies on top.</summary>
        public float Depth;

        /// <summary>Gives the point's place along the stroke, 0 to 1, and across it, -1 to 1.</summary>
        public readonly bool Covers(float u, float v, out float along, out float across)
        {
            float dx = u - X;
            float dy = v - Y;
            along = across = 0f;
            if (dx * dx + dy * dy > Length * Length)
                return false;
            var (sin, cos) = MathF.SinCos(Angle);
            along = (dx * cos + dy * sin) / Length;
            if (along is <= 0f or >= 1f)
                return false;
            float half = MathF.Sin(MathF.PI * MathF.Pow(along, 0.7f)) * Width * Length * 0.5f;
            across = (dy * cos - dx * sin) / half;
            return MathF.Abs(across) < 1f;
        }
    }
}
