using Engine;

namespace NimbraRenderer;

/// <summary>
/// What the device can do, in the terms of this pipeline's choices. There is one device, driven through desktop OpenGL, so
/// most answers never change.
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

        /// <summary>Anything else, desktop OpenGL included.</summary>
        unknow = 5,
    }

    public static DevicePlatform GetPlatform() => DevicePlatform.unknow;

    public static bool IsGLES3() => GetPlatform() == DevicePlatform.gles3;

    /// <summary>Several passes can draw into tile memory as one.</summary>
    public static bool SupportNativeRenderPass() => DeviceInfo.supportsNativeRenderPasses;

    public static bool DeviceSupportTBDROnGLES() => IsGLES3() && DeviceInfo.supportsFramebufferFetch;

    public static bool DeviceSupportTBDR() => SupportNativeRenderPass() || DeviceSupportTBDROnGLES();

    public static bool DeviceSupportPLS() => IsGLES3() && DeviceInfo.supportsPixelLocalStorage;

    /// <summary>The most lights that a forward frame has besides the main light.</summary>
    public static int GetForwardMaxLightCountSupported() => 32;

    /// <summary>The most of them that light one object.</summary>
    public static int GetForwardPerObjectMaxLightSupported() => 8;
}
