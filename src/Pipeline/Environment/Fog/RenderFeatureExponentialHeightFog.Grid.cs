using Engine;

namespace NimbraRenderer;

// The cells that the fog near the eye is worked out in: columns of a few pixels, cut into slices that get longer with the distance.
public sealed partial class RenderFeatureExponentialHeightFog
{
    const int GVolumetricFogGridSizeZ = 128;
    const float GVolumetricFogDepthDistributionScale = 32f;
    const int GVolumetricFogGridPixelSize = 4;
    const int GMaxVolumeTextureDimensions = 2048;

    /// <summary>The cells for a picture of the given size, and how many pixels wide and high their columns are.</summary>
    internal static Vector3Int GetVolumetricFogGridSize(Vector2Int viewSize, out int pixelSize)
    {
        pixelSize = GVolumetricFogGridPixelSize;
        int longer = Math.Max(viewSize.x, viewSize.y);
        if (Columns(longer, pixelSize) > GMaxVolumeTextureDimensions)
            pixelSize = Columns(longer, GMaxVolumeTextureDimensions);
        return new(Columns(viewSize.x, pixelSize), Columns(viewSize.y, pixelSize), GVolumetricFogGridSizeZ);

        static int Columns(int pixels, int size) => (pixels + size - 1) / size;
    }

    /// <summary>Scale and offset of a distance, and the scale of the logarithm that then gives its slice.</summary>
    internal static Vector3 GetVolumetricFogGridZParams(float nearPlane, float farPlane, int slices)
    {
        const float Scale = GVolumetricFogDepthDistributionScale;
        float near = nearPlane + 0.095f;
        float far = MathF.Max(farPlane, near + 1f);
        float offset = (far - near * MathF.Pow(2f, (slices - 1) / Scale)) / (far - near);
        return new((1f - offset) / near, offset, Scale);
    }

    /// <summary>Where in its cells a frame looks: another place in each of 1024 frames, spread evenly.</summary>
    internal static Vector4 VolumetricFogTemporalRandom(int frame)
    {
        int n = frame & 1023;
        return new(
            TemporyFilterUtils.GetHaltonValue(n, 2),
            TemporyFilterUtils.GetHaltonValue(n, 3),
            TemporyFilterUtils.GetHaltonValue(n, 5),
            0f
        );
    }
}
