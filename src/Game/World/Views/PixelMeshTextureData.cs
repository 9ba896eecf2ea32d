using Engine;
using NimbraRenderer;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Shows on the ground what scripts know about each part of it: where one can walk, or what happens there. There is one such picture at
/// a time, the one that was set up last.
/// </summary>
[ScriptApi]
public sealed class PixelMeshTextureData
{
    static readonly Color blocked = new(0f, 0f, 1f, 0.3f);
    static readonly Color open = new(1f, 1f, 0f, 0.3f);

    public bool m_IsEnable = true;
    public bool m_IsInit;

    /// <summary>The corner of the picture in the world.</summary>
    public float m_OriginX;
    public float m_OriginZ;

    /// <summary>How long a pixel is in the world.</summary>
    public int m_PixelSize;
    public int m_PixelX;
    public int m_PixelZ;

    Texture2D? m_Texture;

    /// <summary>Shows where one can walk: wherever the data is not 0.</summary>
    /// <param name="data">A byte for each pixel, column by column.</param>
    public void InitPixelMeshData(float originX, float originZ, int pixelX, int pixelZ, int pixelSize, byte[] data)
    {
        if (HotFix.Replaces(299, this, originX, originZ, pixelX, pixelZ, pixelSize, data))
            return;
        var colors = new Color[Count(pixelX, pixelZ, data)];
        for (int i = 0; i < colors.Length; i++)
            colors[i / pixelZ + i % pixelZ * pixelX] = data[i] == 0 ? blocked : open;
        (m_OriginX, m_OriginZ, m_PixelX, m_PixelZ, m_PixelSize) = (originX, originZ, pixelX, pixelZ, pixelSize);
        Show(colors);
    }

    /// <summary>Shows where something happens: in red, the denser the higher the number.</summary>
    /// <param name="data">A byte for each unit of the ground, row by row.</param>
    public void InitPixelMeshTriggerData(float originX, float originZ, int scene_width, int scene_length, byte[] data)
    {
        if (HotFix.Replaces(300, this, originX, originZ, scene_width, scene_length, data))
            return;
        var colors = new Color[Count(scene_width, scene_length, data)];
        for (int i = 0; i < colors.Length; i++)
            colors[i] = data[i] == 0 ? default : new(1f, 0f, 0f, data[i] * 0.2f);
        (m_OriginX, m_OriginZ, m_PixelX, m_PixelZ, m_PixelSize) = (originX, originZ, scene_width, scene_length, 1);
        Show(colors);
    }

    /// <summary>Takes the picture away. It can be set up again.</summary>
    public void Release()
    {
        if (HotFix.Replaces(301, this))
            return;
        // Another one may be shown by now.
        if (NBRPRenderConfigSetting.SetDebugTexture?.Target == this)
            NBRPRenderConfigSetting.SetDebugTexture = null;
        (m_IsEnable, m_IsInit) = (true, false);
    }

    /// <summary>The picture and where it lies; null while it is not to be shown.</summary>
    public Texture? GetTexture(out float minX, out float minZ, out float maxX, out float maxZ)
    {
        (minX, minZ) = (m_OriginX, m_OriginZ);
        (maxX, maxZ) = (m_OriginX + m_PixelSize * m_PixelX, m_OriginZ + m_PixelSize * m_PixelZ);
        return m_IsInit && m_IsEnable ? m_Texture : null;
    }

    public void SetEnable(bool enable)
    {
        if (HotFix.Replaces(302, this, enable))
            return;
        m_IsEnable = enable;
    }

    /// <summary>For scripts, which say what it does.</summary>
    public bool SetPixelColor(int indexX, int indexZ, Color pixelColor) =>
        !HotFix.Replaces(867, out bool answer, this, indexX, indexZ, pixelColor) || answer;

    static int Count(int width, int length, byte[] data) =>
        width > 0 && length > 0 && data.Length == width * length
            ? data.Length
            : throw new ArgumentException($"{data.Length} bytes for {width} x {length} pixels", nameof(data));

    void Show(Color[] colors)
    {
        Engine.Object.Destroy(m_Texture);
        m_Texture = new(m_PixelX, m_PixelZ, GraphicsFormat.R8G8B8A8_UNorm) { wrapMode = TextureWrapMode.Clamp };
        m_Texture.SetPixels(colors);
        m_Texture.Apply();
        m_IsInit = true;
        NBRPRenderConfigSetting.SetDebugTexture = GetTexture;
    }
}
