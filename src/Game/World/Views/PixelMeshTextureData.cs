using Engine;
using NimbraRenderer;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Shows a grid of values from scripts on the ground, for example where units can walk. Only the instance that was initialized
/// last is visible.
/// </summary>
[ScriptApi]
public sealed class PixelMeshTextureData
{
    static readonly Color blockedColor = new(0f, 0f, 1f, 0.3f);
    static readonly Color openColor = new(1f, 1f, 0f, 0.3f);

    public bool m_IsEnable = true;
    public bool m_IsInit;

    /// <summary>The origin of the grid in the world.</summary>
    public float m_OriginX;
    public float m_OriginZ;

    /// <summary>The size of a pixel in the world.</summary>
    public int m_PixelSize;
    public int m_PixelX;
    public int m_PixelZ;

    Texture2D? gridTexture;

    /// <summary>Shows where units can walk. Cells with the value 0 are blocked.</summary>
    /// <param name="data">One byte per pixel, column by column.</param>
    public void InitPixelMeshData(float originX, float originZ, int pixelX, int pixelZ, int pixelSize, byte[] data)
    {
        if (HotFix.Replaces(299, this, originX, originZ, pixelX, pixelZ, pixelSize, data))
            return;
        var colors = new Color[GetPixelCount(pixelX, pixelZ, data)];
        for (int i = 0; i < colors.Length; i++)
            colors[i / pixelZ + i % pixelZ * pixelX] = data[i] == 0 ? blockedColor : openColor;
        (m_OriginX, m_OriginZ, m_PixelX, m_PixelZ, m_PixelSize) = (originX, originZ, pixelX, pixelZ, pixelSize);
        UpdateTexture(colors);
    }

    /// <summary>Shows triggers in red. Higher values are less transparent.</summary>
    /// <param name="data">One byte per pixel, row by row. A pixel has the size of one unit.</param>
    public void InitPixelMeshTriggerData(float originX, float originZ, int scene_width, int scene_length, byte[] data)
    {
        if (HotFix.Replaces(300, this, originX, originZ, scene_width, scene_length, data))
            return;
        var colors = new Color[GetPixelCount(scene_width, scene_length, data)];
        for (int i = 0; i < colors.Length; i++)
            colors[i] = data[i] == 0 ? default : new(1f, 0f, 0f, data[i] * 0.2f);
        (m_OriginX, m_OriginZ, m_PixelX, m_PixelZ, m_PixelSize) = (originX, originZ, scene_width, scene_length, 1);
        UpdateTexture(colors);
    }

    /// <summary>Hides the grid. It can be initialized again.</summary>
    public void Release()
    {
        if (HotFix.Replaces(301, this))
            return;
        // Another instance may be visible now.
        if (NBRPRenderConfigSetting.SetDebugTexture?.Target == this)
            NBRPRenderConfigSetting.SetDebugTexture = null;
        (m_IsEnable, m_IsInit) = (true, false);
    }

    /// <summary>Returns the texture and its bounds in the world, or null if it is not visible.</summary>
    public Texture? GetTexture(out float minX, out float minZ, out float maxX, out float maxZ)
    {
        (minX, minZ) = (m_OriginX, m_OriginZ);
        (maxX, maxZ) = (m_OriginX + m_PixelSize * m_PixelX, m_OriginZ + m_PixelSize * m_PixelZ);
        return m_IsInit && m_IsEnable ? gridTexture : null;
    }

    public void SetEnable(bool enable)
    {
        if (HotFix.Replaces(302, this, enable))
            return;
        m_IsEnable = enable;
    }

    /// <summary>Returns true. Scripts can replace this method with a hot fix that sets a pixel.</summary>
    public bool SetPixelColor(int indexX, int indexZ, Color pixelColor) =>
        !HotFix.Replaces(867, out bool result, this, indexX, indexZ, pixelColor) || result;

    static int GetPixelCount(int width, int length, byte[] data) =>
        width > 0 && length > 0 && data.Length == width * length
            ? data.Length
            : throw new ArgumentException(
                $"Invalid pixel data: {data.Length} bytes for {width} x {length} pixels.",
                nameof(data)
            );

    void UpdateTexture(Color[] colors)
    {
        Engine.Object.Destroy(gridTexture);
        gridTexture = new(m_PixelX, m_PixelZ, GraphicsFormat.R8G8B8A8_UNorm) { wrapMode = TextureWrapMode.Clamp };
        gridTexture.SetPixels(colors);
        gridTexture.Apply();
        m_IsInit = true;
        NBRPRenderConfigSetting.SetDebugTexture = GetTexture;
    }
}
