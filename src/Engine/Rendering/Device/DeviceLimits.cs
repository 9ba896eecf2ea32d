/*
 * Asks the OpenGL driver once for its limits and identity strings and keeps the answers in static
 * properties, so that later readers need no driver call. Read has to run first, with a current
 * context behind Device.Gl: until then the numbers are 0 and the strings empty.
 */
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>What the driver allows; read once.</summary>
static class DeviceLimits
{
    /// <summary>
    /// Offsets of bound uniform buffer ranges must be multiples of this: at 256, a block of 80
    /// bytes pushes the next one to 256.
    /// </summary>
    public static int UniformAlignment { get; private set; }
    public static int StorageAlignment { get; private set; }
    public static int TextureUnits { get; private set; }
    public static int MaxTextureSize { get; private set; }
    public static int MaxSamples { get; private set; }
    public static int MaxAnisotropy { get; private set; }
    public static string Vendor { get; private set; } = "";
    public static string Renderer { get; private set; } = "";
    public static string Version { get; private set; } = "";

    public static void Read()
    {
        var gl = Device.Gl;
        UniformAlignment = gl.GetInteger(GetPName.UniformBufferOffsetAlignment);
        StorageAlignment = gl.GetInteger(GetPName.ShaderStorageBufferOffsetAlignment);
        TextureUnits = gl.GetInteger(GetPName.MaxCombinedTextureImageUnits);
        MaxTextureSize = gl.GetInteger(GetPName.MaxTextureSize);
        MaxSamples = gl.GetInteger((GetPName)GLEnum.MaxSamples);
        // Queried only where an extension defines it; otherwise 1, which means no anisotropic
        // filtering.
        MaxAnisotropy =
            gl.IsExtensionPresent("GL_EXT_texture_filter_anisotropic")
            || gl.IsExtensionPresent("GL_ARB_texture_filter_anisotropic")
                ? gl.GetInteger((GetPName)GLEnum.MaxTextureMaxAnisotropy)
                : 1;
        Vendor = gl.GetStringS(StringName.Vendor);
        Renderer = gl.GetStringS(StringName.Renderer);
        Version = gl.GetStringS(StringName.Version);
    }
}
