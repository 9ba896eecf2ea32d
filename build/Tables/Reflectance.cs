using Engine;

namespace Tables;

/// <summary>
/// Creates the lookup table for the reflected ambient light of a surface. For the reflectance F at normal incidence, the
/// reflected fraction is F * red + green. The horizontal axis is the cosine of the view angle, the vertical axis the roughness.
/// </summary>
static class Reflectance
{
    const int Size = 64;
    const int Samples = 512;

    public static Texture2D Make()
    {
        var texture = new Texture2D(Size, Size, GraphicsFormat.R16G16_SFloat) { wrapMode = TextureWrapMode.Clamp };
        var pixels = new Color[Size * Size];
        for (int i = 0; i < pixels.Length; i++)
            pixels[i] = Integrate((i % Size + 0.5f) / Size, (i / Size + 0.5f) / Size);
        texture.SetPixels(pixels);
        return texture;
    }

    static Color Integrate(float facing, float rough)
    {
        float alpha = rough * rough;
        Vector3 toEye = new(MathF.Sqrt(1f - facing * facing), 0f, facing);
        float scale = 0f;
        float bias = 0f;
        for (int i = 0; i < Samples; i++)
        {
            // Choose the normal of a microfacet. Normals that reflect more light are more likely.
            float turn = (i + 0.5f) / Samples;
            float chance = Scrambled.Mirror((uint)i) / 4294967296f;
            float cosine = MathF.Sqrt((1f - turn) / (1f + (alpha * alpha - 1f) * turn));
            float sine = MathF.Sqrt(MathF.Max(1f - cosine * cosine, 0f));
            float around = chance * 2f * MathF.PI;
            Vector3 facet = new(sine * MathF.Cos(around), sine * MathF.Sin(around), cosine);
            float seen = Vector3.Dot(toEye, facet);
            float light = 2f * seen * facet.z - toEye.z;
            if (light <= 0f || seen <= 0f)
                continue;
            float share = Unhidden(facing, alpha) * Unhidden(light, alpha) * seen / (facet.z * facing);
            float slant = MathF.Pow(1f - seen, 5f);
            scale += share * (1f - slant);
            bias += share * slant;
        }
        return new(scale / Samples, bias / Samples, 0f);
    }

    /// <summary>Returns the fraction of the microfacets that are not hidden by others from a direction.</summary>
    static float Unhidden(float cosine, float alpha) =>
        2f * cosine / (cosine + MathF.Sqrt(alpha * alpha + (1f - alpha * alpha) * cosine * cosine));
}
