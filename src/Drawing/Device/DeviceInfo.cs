using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Text;

namespace Engine;

[ScriptApi]
public enum GraphicsDeviceType
{
    Null,
    OpenGLCore,
}

[ScriptApi]
public enum ColorSpace
{
    Gamma,
    Linear,
}

/// <summary>
/// The machine and what its graphics can do. The graphics answers are those of OpenGL 4.5 as this engine uses it, the same
/// on every card; they choose between the paths of the render pipeline.
/// </summary>
[ScriptApi]
public static partial class DeviceInfo
{
    public static string deviceName => Environment.MachineName;

    /// <summary>The maker's name for the machine.</summary>
    public static string deviceModel { get; } = ReadLine("/sys/class/dmi/id/product_name") ?? "PC";

    /// <summary>
    /// The same text at every start on this machine. The system's own id stays secret: it goes into the text only together
    /// with the application's name, and cannot be read back.
    /// </summary>
    public static string deviceUniqueIdentifier { get; } =
        Convert.ToHexStringLower(
            SHA256.HashData(
                Encoding.UTF8.GetBytes($"{Application.identifier} {ReadLine("/etc/machine-id") ?? Environment.MachineName}")
            )
        )[..32];

    public static string operatingSystem => RuntimeInformation.OSDescription;

    public static bool isMobile => false;

    public static GraphicsDeviceType graphicsDeviceType =>
        Screen.window is null ? GraphicsDeviceType.Null : GraphicsDeviceType.OpenGLCore;

    public static string graphicsDeviceName => Screen.window?.Driver.Name ?? "";
    public static string graphicsDeviceVendor => Screen.window?.Driver.Vendor ?? "";
    public static string graphicsDeviceVersion => Screen.window?.Driver.Version ?? "";

    /// <summary>5.0: compute and tessellation are there.</summary>
    public static int graphicsShaderLevel => 50;

    public static int supportedRenderTargetCount => 8;
    public static ColorSpace colorSpace => ColorSpace.Linear;
    public static bool supportsShadows => true;

    /// <summary>Depth 0 is near and 1 is far.</summary>
    public static bool usesReversedZBuffer => false;

    /// <summary>Row 0 of a texture is its bottom row.</summary>
    public static bool textureOriginAtTop => false;

    /// <summary>Native render passes and tile memory belong to phones, and so do their pixel local storage and memoryless targets.</summary>
    public static bool supportsNativeRenderPasses => false;
    public static bool supportsPixelLocalStorage => false;
    public static bool supportsMemorylessTextures => false;
    public static bool supportsFramebufferFetch => false;

    /// <summary>Compute work runs in order with the drawing.</summary>
    public static bool supportsAsyncCompute => false;

    /// <summary>The presented texture is in sRGB already.</summary>
    public static bool displayNeedsColorConversion => false;

    static string? ReadLine(string file)
    {
        try
        {
            return File.ReadLines(file).FirstOrDefault(line => line.Trim() != "")?.Trim();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return null;
        }
    }
}
