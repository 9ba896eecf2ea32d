using Engine;

namespace NimbraRenderer;

/// <summary>
/// Provides the GPU features that the pipeline depends on. The client only supports desktop OpenGL, so most values are
/// constant.
/// </summary>
public static class DeviceUtils
{
    public enum DevicePlatform
    {
        gles3 = 0,
        metal = 1,
        vulkan = 2,
        dx11 = 3,
        dx12 = 4,

        /// <summary>Any other platform, including desktop OpenGL.</summary>
        unknow = 5,
    }

    public static DevicePlatform GetPlatform() => DevicePlatform.unknow;

    public static bool IsGLES3() => GetPlatform() == DevicePlatform.gles3;

    /// <summary>Returns whether several passes can run as one native render pass in tile memory.</summary>
    public static bool SupportNativeRenderPass() => DeviceInfo.supportsNativeRenderPasses;

    public static bool DeviceSupportTBDROnGLES() => IsGLES3() && DeviceInfo.supportsFramebufferFetch;

    public static bool DeviceSupportTBDR() => SupportNativeRenderPass() || DeviceSupportTBDROnGLES();

    public static bool DeviceSupportPLS() => IsGLES3() && DeviceInfo.supportsPixelLocalStorage;

    /// <summary>
    /// Returns the maximum number of lights in a frame of the forward path. This is also the size of the shader arrays for all
    /// lights except the main light.
    /// </summary>
    public static int GetForwardMaxLightCountSupported() => 32;

    /// <summary>Returns the maximum number of lights per object in the forward path, excluding the main light.</summary>
    public static int GetForwardPerObjectMaxLightSupported() => 8;
}
