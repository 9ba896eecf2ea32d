using System.Collections.Concurrent;
using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

// Texture format support.
public static partial class DeviceInfo
{
    static readonly ConcurrentDictionary<(GraphicsFormat, FormatUsage), bool> supported = [];

    public static int maxTextureSize => DeviceLimits.MaxTextureSize;
    public static bool supportsCopyTexture => true;

    /// <summary>Gets the default format of camera targets.</summary>
    public static GraphicsFormat defaultLdrFormat => GraphicsFormat.R8G8B8A8_SRGB;
    public static GraphicsFormat defaultHdrFormat => GraphicsFormat.R16G16B16A16_SFloat;

    public static bool SupportsRenderTextureFormat(RenderTextureFormat format) =>
        format == RenderTextureFormat.Depth || SupportsFormat((GraphicsFormat)format, FormatUsage.Render);

    public static bool SupportsFormat(GraphicsFormat format, FormatUsage usage)
    {
        if (!supported.TryGetValue((format, usage), out bool yes))
            supported[(format, usage)] = yes = Ask(format, usage);
        return yes;
    }

    /// <summary>Returns the projection matrix that shaders need. OpenGL uses it unchanged, also for render textures.</summary>
    public static Matrix4x4 GetGPUProjectionMatrix(Matrix4x4 projection, bool renderIntoTexture) => projection;

    static bool Ask(GraphicsFormat format, FormatUsage usage)
    {
        var info = FormatInfo.Of(format);
        if (!info.Known)
            return false;
        InternalFormatPName question = usage switch
        {
            FormatUsage.Sample => InternalFormatPName.InternalformatSupported,
            FormatUsage.Linear => InternalFormatPName.Filter,
            FormatUsage.Render => InternalFormatPName.FramebufferRenderable,
            FormatUsage.Blend => InternalFormatPName.FramebufferBlend,
            _ => InternalFormatPName.ShaderImageStore,
        };
        Device.Gl.GetInternalformat(TextureTarget.Texture2D, (InternalFormat)info.Internal, question, 1, out int answer);
        return answer != 0;
    }
}
