using Engine;

namespace NimbraRenderer;

/// <summary>Places within a pixel, evenly spread: frames that look through them in turn see the whole pixel.</summary>
public static class JitterUtils
{
    public const int m_MaxSampleCount = 8;

    /// <inheritdoc cref="TemporyFilterUtils.GetHaltonValue"/>
    public static float GetHaltonSq(int index, int radix) => TemporyFilterUtils.GetHaltonValue(index, radix);

    /// <summary>The next place, from -0.5 to 0.5. Each camera has a row of its own.</summary>
    public static Vector2 GenerateRandomOffset(ref int sampleIndex)
    {
        int number = (sampleIndex & 1023) + 1;
        sampleIndex = (sampleIndex + 1) % m_MaxSampleCount;
        return new(GetHaltonSq(number, 2) - 0.5f, GetHaltonSq(number, 3) - 0.5f);
    }

    /// <summary>The camera's projection, shifted by a part of a pixel.</summary>
    public static Matrix4x4 GetJitterProjMat(CameraData camera, Vector2 offset)
    {
        Matrix4x4 projection = camera.NoJitterProjectMatrix;
        // Without perspective the shift does not grow with the distance.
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
