using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The data of a camera's frame that passes read. Each camera reuses its object for all frames.</summary>
public sealed class NBRPRenderingData
{
    public CullingResults cullResult = null!;

    /// <summary>The layers of the visible objects.</summary>
    public uint visibleLayerMasks;
    public readonly CameraData cameraData = new();

    /// <summary>The shared frame to which the camera draws: its own, or that of an earlier camera.</summary>
    public SharedFrame sharedFrame = new();
    public readonly AddtionlaCameraData addtionalCameraData = new();
    public readonly LightData lightData = new();
    public readonly ShadowData shadowData = new();

    /// <summary>Gets whether the background is the sky, rather than a color or the output of other cameras.</summary>
    internal bool hasSkyBackground =>
        cameraData.camera.clearFlags == CameraClearFlags.Skybox
        && addtionalCameraData.backgroundType != BackgroundType.SolidColor;

    /// <summary>Manages the light cookies. Null until the camera has rendered a frame with cookies enabled.</summary>
    public NBRPLightCookieManager? lightCookieManager;

    /// <summary>The colors of the atmosphere around the camera, while there is an active <see cref="SkyAtmosphere"/>.</summary>
    internal readonly AtmosphereColorReadback atmosphereColors = new();

    /// <summary>The engine frame in which the camera was rendered last. The initial value is in the past.</summary>
    public int frameCount = -2;

    /// <summary>
    /// Whether the history of the camera is unusable: the camera was not rendered in the previous frame, it has jumped to
    /// another view, its projection has changed its type or aspect ratio, or the active scene has changed.
    /// </summary>
    public bool isFirstFrame;

    /// <summary>Stores, by inject point, whether the persistent result of a pass is up to date.</summary>
    public readonly Dictionary<int, bool> isPassRendered = [];
}
