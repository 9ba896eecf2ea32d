/*
 * Computes a small cubemap on the CPU by evaluating the scene's ambient probe in the direction of
 * each texel. The Texture getter does the work on demand: it returns the existing cube while the
 * probe equals the one last shown, and otherwise refills all six faces through one shared buffer.
 */
namespace Engine.Rendering;

/// <summary>A cubemap of the ambient light. Shiny surfaces reflect it until a reflection probe has been rendered.</summary>
static class AmbientCube
{
    /// <summary>The size of the cubemap in pixels. Ambient light has no details.</summary>
    const int Size = 8;

    static readonly Color[] side = new Color[Size * Size];
    static Cubemap? cube;
    static SphericalHarmonics shown;

    public static Texture Texture
    {
        get
        {
            if (cube.Exists() && shown.Equals(SceneLighting.ambientProbe))
                return cube;
            if (!cube.Exists())
                cube = new(Size, GraphicsFormat.R16G16B16A16_SFloat) { name = "Ambient light" };
            // Must precede the loop, because LightFrom evaluates this copy.
            shown = SceneLighting.ambientProbe;
            for (int face = 0; face < 6; face++)
            {
                for (int i = 0; i < side.Length; i++)
                    side[i] = LightFrom((CubemapFace)face, At(i % Size), At(i / Size));
                cube.SetPixels(side, (CubemapFace)face);
            }
            cube.Apply();
            return cube;
        }
    }

    /// <summary>
    /// Maps a texel to its center between -1 and 1: 0 gives -0.875 and 7 gives 0.875.
    /// </summary>
    static float At(int texel) => (2f * texel + 1f) / Size - 1f;

    static Color LightFrom(CubemapFace face, float x, float y)
    {
        Vector3 way = face switch
        {
            CubemapFace.PositiveX => new(1f, -y, -x),
            CubemapFace.NegativeX => new(-1f, -y, x),
            CubemapFace.PositiveY => new(x, 1f, y),
            CubemapFace.NegativeY => new(x, -1f, -y),
            CubemapFace.PositiveZ => new(x, -y, 1f),
            _ => new(-x, -y, -1f),
        };
        Color light = shown.Evaluate(way.normalized);
        // Spherical harmonics can dip below zero opposite a strong light, so negative channels are
        // cut off.
        return new(MathF.Max(light.r, 0f), MathF.Max(light.g, 0f), MathF.Max(light.b, 0f));
    }
}
