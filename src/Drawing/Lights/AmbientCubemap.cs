/*
 * Turns the scene's ambient probe into a small cubemap on request and reuses it while the probe
 * stays equal. The getter copies a changed probe, evaluates the copy for each texel of the six
 * faces, and refills the same cubemap object as long as it exists.
 */
namespace Engine.Rendering;

/// <summary>A cubemap of the ambient light. Shiny surfaces reflect it until a reflection probe has been rendered.</summary>
static class AmbientCubemap
{
    /// <summary>The size of the cubemap in pixels. Ambient light has no details.</summary>
    const int Size = 8;

    static readonly Color[] faceColors = new Color[Size * Size];
    static Cubemap? cubemap;
    static SphericalHarmonics renderedProbe;

    public static Texture Texture
    {
        get
        {
            if (cubemap.Exists() && renderedProbe.Equals(SceneLighting.ambientProbe))
                return cubemap;
            if (!cubemap.Exists())
                cubemap = new(Size, GraphicsFormat.R16G16B16A16_SFloat) { name = "Ambient light" };
            // Must precede the loop, because GetLight evaluates this copy.
            renderedProbe = SceneLighting.ambientProbe;
            for (int face = 0; face < 6; face++)
            {
                // Texels run row by row: index 10 is column 2, row 1.
                for (int i = 0; i < faceColors.Length; i++)
                    faceColors[i] = GetLight((CubemapFace)face, GetCoordinate(i % Size), GetCoordinate(i / Size));
                cubemap.SetPixels(faceColors, (CubemapFace)face);
            }
            cubemap.Apply();
            return cubemap;
        }
    }

    /// <summary>
    /// Maps a texel to its center between -1 and 1: texel 0 gives -0.875, texel 7 gives 0.875.
    /// </summary>
    static float GetCoordinate(int texel) => (2f * texel + 1f) / Size - 1f;

    static Color GetLight(CubemapFace face, float x, float y)
    {
        Vector3 direction = face switch
        {
            CubemapFace.PositiveX => new(1f, -y, -x),
            CubemapFace.NegativeX => new(-1f, -y, x),
            CubemapFace.PositiveY => new(x, 1f, y),
            CubemapFace.NegativeY => new(x, -1f, -y),
            CubemapFace.PositiveZ => new(x, -y, 1f),
            _ => new(-x, -y, -1f),
        };
        Color color = renderedProbe.Evaluate(direction.normalized);
        // The probe's higher coefficients can push the sum below zero, so negative channels become
        // black.
        return new(MathF.Max(color.r, 0f), MathF.Max(color.g, 0f), MathF.Max(color.b, 0f));
    }
}
