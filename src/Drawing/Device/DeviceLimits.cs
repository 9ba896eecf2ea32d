using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>The limits of the graphics driver.</summary>
static class DeviceLimits
{
    public static int UniformAlignment { get; private set; }
    public static int MaxTextureSize { get; private set; }
    public static int MaxSamples { get; private set; }
    public static int MaxAnisotropy { get; private set; }

    public static void Read()
    {
        GL gl = Device.Gl;
        UniformAlignment = gl.GetInteger(GetPName.UniformBufferOffsetAlignment);
        MaxTextureSize = gl.GetInteger(GetPName.MaxTextureSize);
        MaxSamples = gl.GetInteger((GetPName)GLEnum.MaxSamples);
        bool hasAnisotropy =
            gl.IsExtensionPresent("GL_EXT_texture_filter_anisotropic")
            || gl.IsExtensionPresent("GL_ARB_texture_filter_anisotropic");
        // Software rendering reads every texel of the footprint, so a single pixel at a grazing angle could take seconds.
        MaxAnisotropy = hasAnisotropy && !Device.Driver.IsSoftware ? gl.GetInteger((GetPName)GLEnum.MaxTextureMaxAnisotropy) : 1;
    }
}
