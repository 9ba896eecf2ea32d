using Engine;

namespace NimbraRenderer;

/// <summary>The formats of the light cookie atlas, in ascending order of memory use.</summary>
public enum LightCookieFormat
{
    GrayscaleLow = 0,
    GrayscaleHigh = 1,
    ColorLow = 2,
    ColorHigh = 3,
    ColorHDR = 4,
}

// The settings of light cookies.
public sealed partial class NBRPRenderConfig
{
    /// <summary>The texture formats for each <see cref="LightCookieFormat"/>, in order of preference.</summary>
    static readonly GraphicsFormat[][] lightCookieFormatList =
    [
        [GraphicsFormat.R8_UNorm],
        [GraphicsFormat.R16_UNorm],
        [GraphicsFormat.R5G6B5_UNorm, GraphicsFormat.R8G8B8_SRGB, GraphicsFormat.R8G8B8_UNorm, GraphicsFormat.R8G8B8A8_SRGB],
        [GraphicsFormat.A2B10G10R10_UNorm, GraphicsFormat.R8G8B8A8_SRGB, GraphicsFormat.R8G8B8A8_UNorm],
        [GraphicsFormat.B10G11R11_UFloat],
    ];

    const int MaxCookieResolution = 8192;

    public bool m_EnableRealtimeLightCookie;

    /// <summary>The side length in pixels of the atlas for the cookies of all lights except the main light.</summary>
    public int m_AdditionalLightsCookieResolution = 2048;
    public LightCookieFormat m_AdditionalLightsCookieFormat = LightCookieFormat.ColorHigh;

    /// <summary>Gets the size of the cookie atlas in pixels, limited so that the atlas needs no more than about 256 MB.</summary>
    public Vector2Int additionalLightsCookieResolution
    {
        get
        {
            int size = Math.Clamp(
                m_AdditionalLightsCookieResolution,
                1,
                Math.Min(DeviceInfo.maxTextureSize, MaxCookieResolution)
            );
            return new(size, size);
        }
    }

    public GraphicsFormat additionalLightsCookieFormat
    {
        get
        {
            foreach (GraphicsFormat format in lightCookieFormatList.ElementAtOrDefault((int)m_AdditionalLightsCookieFormat) ?? [])
                if (DeviceInfo.SupportsFormat(format, FormatUsage.Render))
                    return format;
            const GraphicsFormat Fallback = GraphicsFormat.R8G8B8A8_UNorm;
            Debug.LogWarning(
                $"Additional Lights Cookie Format ({m_AdditionalLightsCookieFormat}) is not supported by the platform. "
                    + $"Falling back to 32-bit format ({Fallback})"
            );
            return Fallback;
        }
    }
}
