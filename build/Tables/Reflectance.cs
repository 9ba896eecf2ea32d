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

    public static Texture2D CreateTexture()
    {
        var texture = new Texture2D(Size, Size, GraphicsFormat.R16G16_SFloat) { wrapMode = TextureWrapMode.Clamp };
        var pixels = new Color[Size * Size];
        for (int i = 0; i < pixels.Length; i++)
            pixels[i] = Integrate((i % Size + 0.5f) / Size, (i / Size + 0.5f) / Size);
        texture.SetPixels(pixels);
        return texture;
    }

    static Color Integrate(float viewCosine, float roughness)
    {
        float alpha = roughness * roughness;
        Vector3 viewDirection = new(MathF.Sqrt(1f - viewCosine * viewCosine), 0f, viewCosine);
        float scale = 0f;
        float bias = 0f;
        for (int i = 0; i < Samples; i++)
        {
            // Choose the normal of a microfacet. Normals that reflect more light are more likely.
            float sampleX = (i + 0.5f) / Samples;
            float sampleY = SobolSequences.ReverseBits((uint)i) / 4294967296f;
            float cosine = MathF.Sqrt((1f - sampleX) / (1f + (alpha * alpha - 1f) * sampleX));
            float sine = MathF.Sqrt(MathF.Max(1f - cosine * cosine, 0f));
            float azimuth = sampleY * 2f * MathF.PI;
            Vector3 facet = new(sine * MathF.Cos(azimuth), sine * MathF.Sin(azimuth), cosine);
            float facetCosine = Vector3.Dot(viewDirection, facet);
            float lightCosine = 2f * facetCosine * facet.z - viewDirection.z;
            if (lightCosine <= 0f || facetCosine <= 0f)
                continue;
            float weight =
                GetVisibility(viewCosine, alpha) * GetVisibility(lightCosine, alpha) * facetCosine / (facet.z * viewCosine);
            float fresnel = MathF.Pow(1f - facetCosine, 5f);
            scale += weight * (1f - fresnel);
            bias += weight * fresnel;
        }
        return new(scale / Samples, bias / Samples, 0f);
    }

    /// <summary>Returns the fraction of the microfacets that are not hidden by others from a direction.</summary>
    static float GetVisibility(float cosine, float alpha) =>
        2f * cosine / (cosine + MathF.Sqrt(alpha * alpha + (1f - alpha * alpha) * cosine * cosine));
}
