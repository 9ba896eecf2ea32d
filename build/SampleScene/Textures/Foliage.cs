using Engine;
using static SampleScene.Textures.SurfaceTextures;

namespace SampleScene.Textures;

/// <summary>Creates the textures of leaves, needles and grass on a transparent background.</summary>
static class Foliage
{
    const int Size = 512;

    /// <summary>Creates a round area of broad leaves, with gaps of different sizes.</summary>
    public static SurfaceTexels CreateLeaves()
    {
        const int Tries = 2400;
        var random = new Random(7);
        var strokes = new List<Stroke>();
        for (int i = 0; i < Tries; i++)
        {
            float angle = random.NextSingle() * MathF.Tau;
            float distance = MathF.Sqrt(random.NextSingle()) * 0.46f;
            float x = 0.5f + MathF.Cos(angle) * distance;
            float y = 0.5f + MathF.Sin(angle) * distance;
            if (Noise.GetFractal(x, y, 9, 2, 151) < 0.42f + distance * 0.38f)
                continue;
            strokes.Add(
                new()
                {
                    X = x,
                    Y = y,
                    Angle = angle + (random.NextSingle() - 0.5f) * 2.6f,
                    Length = 0.045f + random.NextSingle() * 0.02f,
                    Width = 0.5f,
                    Tone = random.NextSingle(),
                    Depth = random.NextSingle(),
                }
            );
        }
        return CreateSurface("Leaves", strokes, new(0.13f, 0.2f, 0.07f), new(0.36f, 0.45f, 0.19f));
    }

    /// <summary>Creates a flat branch of a fir with a vertical stem.</summary>
    public static SurfaceTexels CreateNeedles()
    {
        var random = new Random(8);
        var strokes = new List<Stroke>();
        void AddBranch(float x, float y, float angle, float length, int depth)
        {
            int count = (int)(length * 150f);
            for (int i = 0; i < count; i++)
            {
                float fraction = i / (float)count;
                for (int side = -1; side <= 1; side += 2)
                {
                    strokes.Add(
                        new()
                        {
                            X = x + MathF.Cos(angle) * length * fraction,
                            Y = y + MathF.Sin(angle) * length * fraction,
                            Angle = angle + side * (0.75f + random.NextSingle() * 0.3f),
                            Length = 0.07f * (1.15f - fraction * 0.45f),
                            Width = 0.13f,
                            Tone = random.NextSingle() * 0.7f + fraction * 0.3f,
                            Depth = 0.3f + random.NextSingle() * 0.7f,
                        }
                    );
                }
            }
            if (depth == 0)
                return;
            for (int i = 1; i <= 9; i++)
            {
                float fraction = i / 10.5f;
                foreach (int side in (int[])[-1, 1])
                {
                    AddBranch(
                        x + MathF.Cos(angle) * length * fraction,
                        y + MathF.Sin(angle) * length * fraction,
                        angle + side * 0.85f,
                        length * 0.48f * (1.05f - fraction * 0.75f),
                        depth - 1
                    );
                }
            }
        }
        AddBranch(0.5f, 0.02f, MathF.PI / 2f, 0.9f, 1);
        return CreateSurface("Needles", strokes, new(0.07f, 0.14f, 0.07f), new(0.23f, 0.34f, 0.16f));
    }

    /// <summary>
    /// Creates a tuft of tall grass at the lower edge. It is bright, so that it can be tinted with any terrain color.
    /// </summary>
    public static SurfaceTexels CreateBlades()
    {
        var random = new Random(9);
        var strokes = new List<Stroke>();
        const int Count = 130;
        for (int i = 0; i < Count; i++)
        {
            float fraction = random.NextSingle();
            strokes.Add(
                new()
                {
                    X = 0.2f + fraction * 0.6f,
                    Y = -0.02f,
                    Angle = MathF.PI / 2f + (0.5f - fraction) * 1.1f + (random.NextSingle() - 0.5f) * 0.35f,
                    Length = 0.5f + random.NextSingle() * 0.45f,
                    Width = 0.017f,
                    Tone = random.NextSingle(),
                    Depth = i / (float)Count,
                }
            );
        }
        return CreateSurface("Blades", strokes, new(0.52f, 0.53f, 0.46f), new(0.9f, 0.9f, 0.78f));
    }

    static SurfaceTexels CreateSurface(string name, List<Stroke> strokes, Color dark, Color light)
    {
        strokes.Sort((a, b) => b.Depth.CompareTo(a.Depth));
        Color background = Mix(dark, light, 0.4f) with { a = 0f };
        return new(
            name,
            Size,
            (u, v) =>
            {
                foreach (Stroke stroke in strokes)
                {
                    if (!stroke.Covers(u, v, out float length, out float side))
                        continue;
                    float rib = SmoothStep(0.12f, 0.04f, MathF.Abs(side));
                    Color color = Mix(dark, light, stroke.Tone * 0.5f + stroke.Depth * 0.4f + length * 0.15f - rib * 0.15f);
                    return new() { Color = new(color.r, color.g, color.b) };
                }
                return new() { Color = background };
            }
        );
    }

    /// <summary>A leaf, needle or blade of grass. It starts at a point, extends in a direction and has a pointed end.</summary>
    struct Stroke
    {
        public float X;
        public float Y;
        public float Angle;
        public float Length;

        /// <summary>The maximum width as a fraction of the length.</summary>
        public float Width;
        public float Tone;

        /// <summary>The depth for sorting. Strokes with 1 are on top.</summary>
        public float Depth;

        /// <summary>
        /// Determines whether the stroke covers a point. Also returns the position of the point along the stroke, from 0 to 1,
        /// and across the stroke, from -1 to 1.
        /// </summary>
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
            float halfWidth = MathF.Sin(MathF.PI * MathF.Pow(along, 0.7f)) * Width * Length * 0.5f;
            across = (dy * cos - dx * sin) / halfWidth;
            return MathF.Abs(across) < 1f;
        }
    }
}
