using Engine;

namespace NimbraRenderer;

/// <summary>
/// Provides jitter offsets within a pixel. They are evenly distributed, so that successive frames together sample the whole
/// pixel.
/// </summary>
public static class JitterUtils
{
    public const int m_MaxSampleCount = 8;

    /// <inheritdoc cref="TemporyFilterUtils.GetHaltonValue"/>
    public static float GetHaltonSq(int index, int radix) => TemporyFilterUtils.GetHaltonValue(index, radix);

    /// <summary>
    /// Returns the jitter offset for a sample index, in pixels from -0.5 to 0.5 on each axis, and advances the index. Each
    /// camera has its own index.
    /// </summary>
    public static Vector2 GenerateRandomOffset(ref int sampleIndex)
    {
        int sequenceIndex = (sampleIndex & 1023) + 1;
        sampleIndex = (sampleIndex + 1) % m_MaxSampleCount;
        return new(GetHaltonSq(sequenceIndex, 2) - 0.5f, GetHaltonSq(sequenceIndex, 3) - 0.5f);
    }

    /// <summary>Returns the camera's projection matrix, shifted by an offset in pixels.</summary>
    public static Matrix4x4 GetJitterProjMat(CameraData camera, Vector2 offset)
    {
        Matrix4x4 projection = camera.NoJitterProjectMatrix;
        // In an orthographic projection, the shift is independent of the depth.
        if (camera.camera.orthographic)
        {
            projection.m03 -= 2f * offset.x / camera.pixelWidth;
            projection.m13 -= 2f * offset.y / camera.pixelHeight;
            return projection;
        }
        projection.m02 += 2f * offset.x / camera.pixelWidth;
        projection.m12 += 2f * offset.y / camera.pixelHeight;
        return projection;
    }
}
