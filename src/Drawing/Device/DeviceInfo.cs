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
/// Provides information about the computer and its graphics capabilities, by which the render pipeline selects features. Except
/// for texture formats and sizes, the capabilities are those of OpenGL 4.5 and the same on every graphics card.
/// </summary>
[ScriptApi]
public static partial class DeviceInfo
{
    public static string deviceName => Environment.MachineName;

    /// <summary>Gets the product name of the computer, or "PC" if it is unknown.</summary>
    public static string deviceModel { get; } = ReadLine("/sys/class/dmi/id/product_name") ?? "PC";

    /// <summary>
    /// Gets an identifier of the computer that is the same at every start. It is a hash of the application's name and the
    /// system's machine ID, which cannot be recovered from it. If there is no machine ID, the host name is used.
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

    /// <summary>Gets the shader level. 50 means that compute shaders and tessellation are supported.</summary>
    public static int graphicsShaderLevel => 50;

    public static int supportedRenderTargetCount => 8;
    public static ColorSpace colorSpace => ColorSpace.Linear;
    public static bool supportsShadows => true;

    /// <summary>Gets false: a depth of 0 is near and 1 is far.</summary>
    public static bool usesReversedZBuffer => false;

    /// <summary>Gets false: row 0 of a texture is its bottom row.</summary>
    public static bool textureOriginAtTop => false;

    /// <summary>
    /// Gets false. Native render passes, pixel local storage and memoryless textures only exist on mobile GPUs.
    /// </summary>
    public static bool supportsNativeRenderPasses => false;
    public static bool supportsPixelLocalStorage => false;
    public static bool supportsMemorylessTextures => false;
    public static bool supportsFramebufferFetch => false;

    /// <summary>Gets false: compute shaders run in order with the draws.</summary>
    public static bool supportsAsyncCompute => false;

    /// <summary>Gets false: the screen texture is already in sRGB.</summary>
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
