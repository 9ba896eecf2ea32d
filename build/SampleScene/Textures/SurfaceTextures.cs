/*
 * Computes the surfaces of ground, buildings, bark, iron, water and clouds from layered noise.
 * Each public method hands a lambda to the SurfaceTexels constructor, which calls it once per
 * texel from a parallel loop, so the lambdas share no mutable state and give the same result in
 * any order. They turn noise into masks with SmoothStep, blend colors with Mix and derive the
 * heights from the same masks, so that relief and color match. To keep the edges seamless, cell,
 * board and row counts must be whole numbers, and coordinates may only be shifted by amounts that
 * repeat themselves.
 */
using Engine;
using static SampleScene.Textures.Noise;

namespace SampleScene.Textures;

/// <summary>
/// Creates the surfaces of the sample scene. Colors are in sRGB. The terrain shader defines the smoothness of grass, earth and
/// sand.
/// </summary>
static class SurfaceTextures
{
    /// <summary>
    /// SurfaceTexels.GetDetails packs four surfaces index by index with the length of the first, so
    /// surfaces that are packed together need the same size.
    /// </summary>
    const int Size = 512;

    public static SurfaceTexels CreateGrass() =>
        new(
            "Grass",
            Size,
            (u, v) =>
            {
                // Both stay 0 on ground that no stroke covers.
                float blades = 0f;
                float tone = 0f;
                for (int i = 0; i < 4; i++)
                {
                    // The layers have 52, 61, 70 and 79 cells. GetStrokes uses four consecutive
                    // seeds, so a step of 7 keeps the layers independent. It searches only the
                    // adjacent cells, so a length above 1 would cut strokes off.
                    var (cover, id) = GetStrokes(u, v, 52 + i * 9, 1f, 0.17f, 1 + i * 7);
                    // The levels are 0.35, 0.55, 0.75 and 0.95, so a later layer covers the
                    // earlier ones. Without a stroke, GetStrokes returns a cover of 0 and an id of
                    // -1, and the level of 0 keeps that id out of tone.
                    float up = cover > 0f ? 0.35f + 0.2f * i : 0f;
                    if (up > blades)
                        (blades, tone) = (up, id * 0.6f + cover * 0.4f);
                }
                float patches = GetFractal(u, v, 5, 4, 3);
                float dry = SmoothStep(0.5f, 0.8f, GetFractal(u, v, 9, 3, 5)) * 0.5f;
                Color color = Mix(
                    new(0.12f, 0.17f, 0.07f),
                    new(0.33f, 0.4f, 0.17f),
                    blades * 0.6f + tone * 0.3f + patches * 0.4f - 0.2f
                );
                // The dry color is scaled by tone, so it tints the blades and not the bare ground,
                // where tone is 0.
                return new()
                {
                    Color = Mix(color, new(0.44f, 0.42f, 0.25f), dry * tone),
                    Height = blades * 0.008f + tone * 0.003f,
                };
            }
        );

    public static SurfaceTexels CreateEarth() =>
        new(
            "Earth",
            Size,
            (u, v) =>
            {
                float grain = GetFractal(u, v, 18, 5, 21);
                float pebbles = 0f;
                float tone = 0f;
                for (int i = 0; i < 3; i++)
                {
                    // The distance is measured in cells, so the pebbles get smaller from layer to
                    // layer, with 14, 27 and 40 cells.
                    var (distance, _, id) = GetCellular(u, v, 14 + i * 13, 23 + i * 5);
                    // The radius is between 0.12 and 0.42 cells. The smooth noise varies within a
                    // pebble, too, which makes its outline uneven.
                    float radius = 0.12f + 0.3f * id * GetSmooth(u, v, 5, 27 + i);
                    // The step falls from 1 at 0.55 of the radius to 0 at the radius. The layers
                    // peak at 1, 0.8 and 0.6, so small pebbles give way to large ones where they
                    // overlap.
                    float pebble = SmoothStep(radius, radius * 0.55f, distance) * (1f - i * 0.2f);
                    if (pebble > pebbles)
                        (pebbles, tone) = (pebble, id);
                }
                Color color = Mix(new(0.33f, 0.25f, 0.17f), new(0.5f, 0.4f, 0.29f), grain * 1.3f - 0.15f);
                color = Mix(color, Mix(new(0.37f, 0.32f, 0.26f), new(0.53f, 0.48f, 0.4f), tone), pebbles * 0.85f);
                return new() { Color = color, Height = grain * 0.012f + pebbles * 0.006f };
            }
        );

    public static SurfaceTexels CreateRock() =>
        new(
            "Rock",
            Size,
            (u, v) =>
            {
                float bend = GetFractal(u, v, 4, 4, 31);
                // With 4 cells along u but 17 along v, the noise is stretched into flat layers,
                // which bend then makes wavy.
                float strata = GetSmooth(u + bend * 0.1f, v + bend * 0.22f, 4, 17, 33);
                // Folding the noise at 0.5 turns the line where it crosses that value into a ridge
                // of 1, while noise of 0 or 1 gives 0.
                float ridge = 1f - MathF.Abs(GetFractal(u + bend * 0.1f, v, 6, 5, 35) * 2f - 1f);
                // A crack begins where the folded noise is within 0.035 of 0.5 and is complete
                // within 0.005, which leaves thin lines.
                float crack = SmoothStep(0.93f, 0.99f, ridge);
                float grain = GetFractal(u, v, 36, 4, 37);
                Color color = Mix(
                    new(0.33f, 0.32f, 0.31f),
                    new(0.62f, 0.58f, 0.52f),
                    strata * 0.45f + grain * 0.4f + bend * 0.15f
                );
                color = Mix(color, new(0.38f, 0.4f, 0.25f), SmoothStep(0.56f, 0.72f, GetFractal(u, v, 6, 4, 39)) * 0.45f);
                return new()
                {
                    Color = Mix(color, new(0.2f, 0.19f, 0.18f), crack * 0.6f),
                    Height = bend * 0.06f + strata * 0.02f + grain * 0.012f - crack * 0.012f,
                    Smoothness = 0.2f + grain * 0.1f,
                    Occlusion = (0.75f + 0.25f * grain) * (1f - crack * 0.5f),
                };
            }
        );

    public static SurfaceTexels CreateSand() =>
        new(
            "Sand",
            Size,
            (u, v) =>
            {
                float bend = GetFractal(u, v, 4, 3, 41);
                // There are 18 whole waves along v, so the sine closes at the edge. The bend moves
                // the phase by up to three waves and repeats as well.
                float ripple = 0.5f + 0.5f * MathF.Sin((v * 18f + bend * 3f) * MathF.Tau);
                // The second octave has 200 cells, about 2.6 texels each. Another octave would
                // have cells of little more than one texel.
                float grain = GetFractal(u, v, 100, 2, 43);
                return new()
                {
                    Color = Mix(new(0.62f, 0.54f, 0.4f), new(0.8f, 0.73f, 0.58f), grain * 0.6f + ripple * 0.25f + bend * 0.15f),
                    Height = ripple * 0.004f + grain * 0.002f,
                };
            }
        );

    /// <summary>Creates white plaster, which the material of each house tints.</summary>
    public static SurfaceTexels CreatePlaster() =>
        new(
            "Plaster",
            Size,
            (u, v) =>
            {
                float trowel = GetFractal(u, v, 6, 5, 51);
                float grain = GetFractal(u, v, 70, 2, 53);
                float stain = SmoothStep(0.5f, 0.85f, GetFractal(u, v, 3, 4, 55));
                // The weights add up to 0.5 at most, so the plaster gets no further than halfway
                // to the darker color.
                return new()
                {
                    Color = Mix(
                        new(0.93f, 0.91f, 0.87f),
                        new(0.7f, 0.66f, 0.6f),
                        stain * 0.2f + (1f - trowel) * 0.2f + (1f - grain) * 0.1f
                    ),
                    Height = trowel * 0.012f + grain * 0.0015f,
                    Smoothness = 0.14f,
                    Occlusion = 0.9f + 0.1f * trowel,
                };
            }
        );

    /// <summary>Creates four adjacent boards with a vertical grain.</summary>
    public static SurfaceTexels CreateWood() =>
        new(
            "Wood",
            Size,
            (u, v) =>
            {
                const int Boards = 4;
                // Texels are sampled at their centers, so u stays below 1 and the last board is 3.
                int board = (int)(u * Boards);
                float boardFraction = u * Boards - board;
                // Measures the distance to the nearer edge of the board: the gap is full up to
                // 0.012 of the board's width and gone from 0.03.
                float gap = SmoothStep(0.03f, 0.012f, MathF.Min(boardFraction, 1f - boardFraction));
                // Each board reads the noise at its own offset along v, so the grain breaks off at
                // the gaps. The noise repeats after 1, so any offset still tiles.
                float shift = Hash(board, 0, 61);
                float bend = GetFractal(u, v + shift, 3, 3, 63) * 0.09f;
                float grain = GetSmooth(u + bend, v + shift, 90, 4, 65) * 0.6f + GetSmooth(u + bend, v + shift, 30, 3, 67) * 0.4f;
                float tone = 0.65f + 0.2f * shift;
                Color color = Mix(new(0.29f, 0.23f, 0.17f), new(0.53f, 0.44f, 0.34f), grain) * tone;
                // MakeOpaque discards the alpha that the color has after the product with tone.
                return new()
                {
                    Color = MakeOpaque(Mix(color, new(0.07f, 0.05f, 0.04f), gap)),
                    Height = grain * 0.003f - gap * 0.012f,
                    Smoothness = 0.25f,
                    Occlusion = 1f - gap * 0.8f,
                };
            }
        );

    /// <summary>Creates rounded clay tiles in rows that overlap downward.</summary>
    public static SurfaceTexels CreateRoofTiles() => CreateTiles("RoofTiles", new(0.37f, 0.19f, 0.14f), new(0.6f, 0.36f, 0.25f));

    /// <summary>Creates slate tiles in rows that overlap downward.</summary>
    public static SurfaceTexels CreateSlate() => CreateTiles("Slate", new(0.22f, 0.24f, 0.28f), new(0.42f, 0.44f, 0.48f));

    /// <summary>
    /// Both kinds of tiles use the same seeds, so they share layout and relief and differ only in
    /// name and colors.
    /// </summary>
    static SurfaceTexels CreateTiles(string name, Color dark, Color light) =>
        new(
            name,
            Size,
            (u, v) =>
            {
                const int Columns = 8;
                const int Rows = 8;
                int row = (int)(v * Rows);
                // This is 1 at the lower edge of a tile and falls toward 0 at the top. The tile is
                // thus highest where it overlaps the row below.
                float tileFraction = 1f - (v * Rows - row);
                // Odd rows are moved by half a tile. The number of rows must stay even, or the
                // offset would not alternate across the repeat.
                float x = u * Columns + (row & 1) * 0.5f;
                // In odd rows x reaches 8.5, and the remainder gives the half tile at the right
                // the same number as its other half at the left, column 0.
                int column = (int)x % Columns;
                float widthFraction = x - MathF.Floor(x);
                float curve = MathF.Sin(widthFraction * MathF.PI);
                float side = SmoothStep(0.06f, 0.015f, MathF.Min(widthFraction, 1f - widthFraction));
                float edge = SmoothStep(0.9f, 0.985f, tileFraction);
                float tone = Hash(column, row, 71);
                float grain = GetFractal(u, v, 50, 3, 73);
                Color color = Mix(dark, light, tone * 0.6f + grain * 0.4f);
                color = Mix(color, new(0.35f, 0.34f, 0.24f), SmoothStep(0.55f, 0.8f, GetFractal(u, v, 9, 5, 75)) * 0.5f);
                // The larger of the two masks is used, so corners are not darkened twice.
                return new()
                {
                    Color = Mix(color, dark * 0.35f, MathF.Max(side, edge) * 0.75f),
                    Height = tileFraction * 0.025f + curve * 0.014f - side * 0.01f,
                    Smoothness = 0.28f,
                    Occlusion = 1f - MathF.Max(side, edge) * 0.6f,
                };
            }
        );

    /// <summary>Creates rough blocks with mortar.</summary>
    public static SurfaceTexels CreateMasonry() =>
        new(
            "Masonry",
            Size,
            (u, v) =>
            {
                const int Rows = 8;
                float warp = (GetFractal(u, v, 12, 2, 81) - 0.5f) * 0.012f;
                // Adding 1 keeps the value positive, because the cast truncates toward 0. With v =
                // 0.001 and a warp of -0.006, 0.995 * 8 = 7.96 gives row 7, the top row of the
                // repeat below.
                int row = (int)((v + warp + 1f) * Rows) % Rows;
                float heightFraction = (v + warp + 1f) * Rows % 1f;
                // Gives 4 or 5 blocks, or 6 if the hash is exactly 1. A whole number lets the row
                // close at the edge.
                int blocks = 4 + (int)(Hash(row, 1, 83) * 2f);
                // The random offset per row staggers the upright joints.
                float x = (u + warp + 1f + Hash(row, 2, 83)) * blocks;
                int block = (int)x % blocks;
                float widthFraction = x % 1f;
                // The limits are fractions of a block. Blocks are wider than they are high, so the
                // upright joints need smaller fractions for a similar thickness.
                float joint = MathF.Max(
                    SmoothStep(0.1f, 0.04f, MathF.Min(heightFraction, 1f - heightFraction)),
                    SmoothStep(0.06f, 0.022f, MathF.Min(widthFraction, 1f - widthFraction))
                );
                float tone = Hash(row, block, 85);
                float grain = GetFractal(u, v, 30, 4, 87);
                Color color = Mix(new(0.45f, 0.42f, 0.38f), new(0.69f, 0.65f, 0.57f), tone * 0.55f + grain * 0.45f);
                return new()
                {
                    Color = Mix(color, new(0.55f, 0.52f, 0.46f), joint),
                    Height = (1f - joint) * (0.016f + tone * 0.008f) + grain * 0.007f,
                    Smoothness = 0.2f,
                    Occlusion = 1f - joint * 0.45f,
                };
            }
        );

    public static SurfaceTexels CreateBark() =>
        new(
            "Bark",
            Size,
            (u, v) =>
            {
                float bend = GetFractal(u, v, 5, 3, 91) * 0.12f;
                // Few cells along v stretch the noise into upright ridges. The weights add up to
                // 1, so the sum stays from 0 to 1.
                float ridges = GetSmooth(u + bend, v, 18, 4, 93) * 0.65f + GetSmooth(u + bend, v, 44, 12, 95) * 0.35f;
                float groove = SmoothStep(0.45f, 0.25f, ridges);
                Color color = Mix(new(0.22f, 0.16f, 0.11f), new(0.46f, 0.37f, 0.28f), ridges);
                return new()
                {
                    Color = Mix(color, new(0.36f, 0.4f, 0.24f), SmoothStep(0.6f, 0.75f, GetFractal(u, v, 4, 4, 97)) * 0.35f),
                    Height = ridges * 0.035f,
                    Smoothness = 0.1f,
                    Occlusion = 1f - groove * 0.6f,
                };
            }
        );

    /// <summary>Creates forged iron with a little rust.</summary>
    public static SurfaceTexels CreateIron() =>
        new(
            "Iron",
            Size,
            (u, v) =>
            {
                float rust = SmoothStep(0.6f, 0.85f, GetFractal(u, v, 7, 5, 111));
                // The distance is 0 at the random points and grows around them, which forms
                // shallow dents.
                float hammer = GetCellular(u, v, 18, 113).nearest;
                return new()
                {
                    Color = Mix(new(0.4f, 0.4f, 0.42f), new(0.36f, 0.22f, 0.14f), rust),
                    Height = hammer * 0.002f + rust * 0.002f,
                    Smoothness = 0.45f - rust * 0.3f,
                    Metallic = 1f - rust,
                    Occlusion = 1f,
                };
            }
        );

    /// <summary>
    /// Creates waves on water. Only the heights are used. The shader samples them twice and moves the samples at different
    /// speeds.
    /// </summary>
    public static SurfaceTexels CreateWaves() =>
        new(
            "Waves",
            Size,
            (u, v) => new() { Height = GetFractal(u, v, 7, 4, 101) * 0.05f + GetSmooth(u, v, 16, 24, 105) * 0.01f }
        );

    /// <summary>Creates clouds, whose density is in the red channel.</summary>
    public static SurfaceTexels CreateClouds() =>
        new(
            "Clouds",
            Size,
            (u, v) =>
            {
                float bend = GetFractal(u, v, 4, 4, 141) * 0.12f;
                // Inverting the distance puts a rounded peak at each random point.
                float billows = 1f - GetCellular(u + bend, v + bend * 0.7f, 9, 143).nearest;
                return new() { Color = Color.white * (GetFractal(u + bend, v, 4, 6, 145) * 0.8f + billows * 0.25f) };
            }
        );

    /// <summary>Interpolates smoothly from 0 to 1 between two values.</summary>
    internal static float SmoothStep(float start, float end, float value)
    {
        // The start may be greater than the end, which makes the step fall: from 0.42 to 0.2, a
        // value of 0.31 gives -0.11 / -0.22 = 0.5. The two must differ, or this divides by 0.
        float t = Mathf.Clamp01((value - start) / (end - start));
        return t * t * (3f - 2f * t);
    }

    /// <summary>
    /// Some callers pass a t outside 0 to 1, such as -0.15 to 1.15 for earth, and leave its
    /// handling to Color.Lerp.
    /// </summary>
    internal static Color Mix(Color a, Color b, float t) => Color.Lerp(a, b, t);

    static Color MakeOpaque(Color color) => new(color.r, color.g, color.b);
}
