namespace NimbraRenderer;

// Methods for the shadows of point lights.
public static partial class NBRPShadowUtils
{
    /// <summary>
    /// Returns the angle in degrees by which the view of each cube face is widened, so that texels next to the edge of a face are
    /// still in the same tile.
    /// </summary>
    public static float GetPointLightShadowFrustumFovBiasInDegrees(int shadowSliceResolution, bool shadowFiltering)
    {
        var (bias, filterBias) = shadowSliceResolution switch
        {
            <= 8 => (4f, 0f),
            <= 16 => (43f, 0f),
            <= 32 => (18.55f, 9.35f),
            <= 64 => (8.63f, 4.07f),
            <= 128 => (4.13f, 1.77f),
            <= 256 => (2.03f, 0.85f),
            <= 512 => (1f, 0.39f),
            <= 1024 => (0.5f, 0.17f),
            _ => (4f, 0f),
        };
        return shadowFiltering ? bias + filterBias : bias;
    }
}
