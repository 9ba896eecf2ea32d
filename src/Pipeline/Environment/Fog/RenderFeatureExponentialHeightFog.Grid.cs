using Engine;

namespace NimbraRenderer;

// The grid of volumetric fog cells: columns of a few pixels, divided into slices whose length increases with the distance.
public sealed partial class RenderFeatureExponentialHeightFog
{
    const int GVolumetricFogGridSizeZ = 128;
    const float GVolumetricFogDepthDistributionScale = 32f;
    const int GVolumetricFogGridPixelSize = 4;
    const int GMaxVolumeTextureDimensions = 2048;

    /// <summary>
    /// Returns the number of cells on each axis for a render size in pixels, and the width of a column in pixels.
    /// </summary>
    internal static Vector3Int GetVolumetricFogGridSize(Vector2Int viewSize, out int pixelSize)
    {
        pixelSize = GVolumetricFogGridPixelSize;
        int longerSide = Math.Max(viewSize.x, viewSize.y);
        if (CountColumns(longerSide, pixelSize) > GMaxVolumeTextureDimensions)
            pixelSize = CountColumns(longerSide, GMaxVolumeTextureDimensions);
        return new(CountColumns(viewSize.x, pixelSize), CountColumns(viewSize.y, pixelSize), GVolumetricFogGridSizeZ);

        static int CountColumns(int pixels, int size) => (pixels + size - 1) / size;
    }

    /// <summary>
    /// Returns the parameters for converting a distance to a slice: the scale and offset of the distance, and the scale of its
    /// logarithm.
    /// </summary>
    internal static Vector3 GetVolumetricFogGridZParams(float nearPlane, float farPlane, int slices)
    {
        const float Scale = GVolumetricFogDepthDistributionScale;
        float near = nearPlane + 0.095f;
        float far = MathF.Max(farPlane, near + 1f);
        float offset = (far - near * MathF.Pow(2f, (slices - 1) / Scale)) / (far - near);
        return new((1f - offset) / near, offset, Scale);
    }

    /// <summary>
    /// Returns the sampling position within the cells for a frame. The evenly distributed positions repeat after 1024 frames.
    /// </summary>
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
