using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Everything about one camera's frame that passes read. A camera keeps the object from frame to frame.</summary>
public sealed class NBRPRenderingData
{
    public CullingResults cullResult = null!;

    /// <summary>The layers of what the camera sees.</summary>
    public uint visibleLayerMasks;
    public readonly CameraData cameraData = new();

    /// <summary>What the camera draws on: its own picture, or that of an earlier camera that it adds to.</summary>
    public SharedPicture picture = new();
    public readonly AddtionlaCameraData addtionalCameraData = new();
    public readonly LightData lightData = new();
    public readonly ShadowData shadowData = new();

    /// <summary>The picture begins with the sky, and not with a colour or with what others have drawn.</summary>
    internal bool showsSky =>
        cameraData.camera.clearFlags == CameraClearFlags.Skybox
        && addtionalCameraData.backgroundType != BackgroundType.SolidColor;

    /// <summary>The pictures that lights throw; null while the configuration has none.</summary>
    public NBRPLightCookieManager? lightCookieManager;

    /// <summary>What the air around the eye looks like, while there is a <see cref="SkyAtmosphere"/>.</summary>
    internal readonly AirLight airLight = new();

    /// <summary>The engine's frame in which the camera is rendered, or was last; to begin with, one that is long past.</summary>
    public int frameCount = -2;

    /// <summary>
    /// The camera was not rendered in the frame before, or showed something else, or another scene: what is remembered of its picture is of
    /// no use, if there is anything.
    /// </summary>
    public bool isFirstFrame;

    /// <summary>Passes that have to run only once for a camera note here, by their inject points, that they have.</summary>
    public readonly Dictionary<int, bool> isPassRendered = [];
}
