/*
 * Answers which texture formats the GPU supports for which use, and gives a few fixed defaults and
 * limits. Support questions end in SupportsFormat, which remembers each answer by format and
 * usage, so OpenGL is asked only on a miss. The query takes the internal format from the
 * FormatInfo entry.
 */
using System.Collections.Concurrent;
using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

// Texture format support.
public static partial class DeviceInfo
{
    static readonly ConcurrentDictionary<(GraphicsFormat, FormatUsage), bool> supportedFormats = [];

    public static int maxTextureSize => DeviceLimits.MaxTextureSize;
    public static bool supportsCopyTexture => true;

    /// <summary>Gets the default format of camera targets.</summary>
    public static GraphicsFormat defaultLdrFormat => GraphicsFormat.R8G8B8A8_SRGB;
    public static GraphicsFormat defaultHdrFormat => GraphicsFormat.R16G16B16A16_SFloat;

    /// <summary>
    /// Depth has the value of GraphicsFormat.None, which names no concrete format to query, so it
    /// is accepted outright.
    /// </summary>
    public static bool SupportsRenderTextureFormat(RenderTextureFormat format) =>
        format == RenderTextureFormat.Depth || SupportsFormat((GraphicsFormat)format, FormatUsage.Render);

    public static bool SupportsFormat(GraphicsFormat format, FormatUsage usage)
    {
        if (!supportedFormats.TryGetValue((format, usage), out bool isSupported))
            supportedFormats[(format, usage)] = isSupported = QueryFormat(format, usage);
        return isSupported;
    }

    /// <summary>Returns the projection matrix that shaders need. OpenGL uses it unchanged, also for render textures.</summary>
    public static Matrix4x4 GetGPUProjectionMatrix(Matrix4x4 projection, bool renderIntoTexture) => projection;

    static bool QueryFormat(GraphicsFormat format, FormatUsage usage)
    {
        var info = FormatInfo.Get(format);
        // Formats without a table entry have zero block bytes and stop here, before an empty
        // internal format reaches OpenGL.
        if (!info.IsKnown)
            return false;
        InternalFormatPName parameter = usage switch
        {
            FormatUsage.Sample => InternalFormatPName.InternalformatSupported,
            FormatUsage.Linear => InternalFormatPName.Filter,
            FormatUsage.Render => InternalFormatPName.FramebufferRenderable,
            FormatUsage.Blend => InternalFormatPName.FramebufferBlend,
            _ => InternalFormatPName.ShaderImageStore,
        };
        // OpenGL reports missing support as 0, so support with caveats also counts as true.
        Device.Gl.GetInternalformat(TextureTarget.Texture2D, (InternalFormat)info.Internal, parameter, 1, out int result);
        return result != 0;
    }
}
