using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the cameras of a frame. Each camera has its own view. An error in one camera is logged and does not affect the others.
/// Cameras tagged "UICamera" have no view: the UI feature draws them in the frame of the main camera.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed partial class NimbraRenderPipeline(NimbraRenderPipelineAsset asset) : PipelineBase
{
    /// <summary>The number of frames after which the view of an unused camera is removed.</summary>
    const int MaxUnusedFrames = 300;
    const string UICameraTag = "UICamera";

    /// <summary>Compares cameras by depth. <see cref="SortCameras"/> keeps the order of cameras with the same depth.</summary>
    public static readonly Comparison<Camera> cameraComparison = static (a, b) => a.depth.CompareTo(b.depth);

    readonly Dictionary<int, (NimbraRenderView View, int LastFrame)> views = [];
    readonly List<int> viewsToRemove = [];
    readonly FrameLog log = new();
    int logFrame;

    public static NimbraRenderPipelineGlobalSettings? defaultSettings => NimbraRenderPipelineGlobalSettings.instance;

    public static bool IsGameCamera(Camera camera)
    {
        ArgumentNullException.ThrowIfNull(camera);
        return camera.cameraType is CameraType.Game or CameraType.VR;
    }

    public override void Render(RenderContext context, Camera[] cameras) => Render(context, cameras.ToList());

    public override void Render(RenderContext context, List<Camera> cameras)
    {
        asset.Pipeline = this;
        int frame = Time.frameCount;
        if (frame != logFrame)
            log.FrameEnd();
        logFrame = frame;
        SortCameras(cameras);
        BeginContext(context, cameras);
        // Features can render another camera during the frame of a camera.
        var outerCameras = (currentCameras, nextCamera);
        (currentCameras, nextCamera) = (cameras, 0);
        RenderUpTo(context, cameras.Count);
        (currentCameras, nextCamera) = outerCameras;
        RemoveUnusedRenderView(frame);
        EndContext(context, cameras);
    }

    public static void SortCameras(List<Camera> cameras)
    {
        for (int i = 1; i < cameras.Count; i++)
        {
            Camera camera = cameras[i];
            int index = i;
            for (; index > 0 && cameraComparison(cameras[index - 1], camera) > 0; index--)
                cameras[index] = cameras[index - 1];
            cameras[index] = camera;
        }
    }

    /// <summary>Blends the volume settings for a camera. Render features read the result during the camera's frame.</summary>
    public static void UpdateVolumeFramework(Camera camera)
    {
        LayerMask mask = camera.GetComponent<NimbraAdditionalCameraData>()?.volumeLayerMask ?? LayerMask.All;
        VolumeManager.Update(camera.transform, mask, camera);
    }

    /// <summary>Returns the view of a camera, or null if there is none, for example before the camera's first frame.</summary>
    public NimbraRenderView? GetRenderView(int instanceId) => views.TryGetValue(instanceId, out var entry) ? entry.View : null;

    /// <summary>Removes the view of a camera that is no longer rendered and releases its resources.</summary>
    public void RemoveRenderViewByCameraStatus(int instanceId)
    {
        if (!views.Remove(instanceId, out var entry))
            return;
        // The view may be in use if cameras are being rendered. In this case, it is removed after all of them.
        if (currentCameras.Count > 0)
            views.Add(instanceId, (entry.View, -MaxUnusedFrames - 1));
        else
            entry.View.CleanUp();
    }

    protected override void Dispose(bool disposing)
    {
        foreach (var (view, _) in views.Values)
            view.CleanUp();
        views.Clear();
    }

    void Render(RenderContext context, Camera camera, int frame)
    {
        // Listeners of this event may still change the camera.
        BeginCamera(context, camera);
        try
        {
            NimbraRenderView view = GetOrCreateView(context, camera, frame);
            view.SetUpRenderTarget(camera);
            UpdateVolumeFramework(camera);
            if (DrawsOverOthers(camera) && FindSharedFrame(GetTarget(camera)) is { IsOpen: true } sharedFrame)
                view.Render(context, camera, frame, sharedFrame);
            else
                RenderSharedFrame(context, camera, frame, view);
        }
        finally
        {
            EndCamera(context, camera);
        }
    }

    /// <summary>
    /// Returns the view of a camera. The requested configuration is applied as soon as its shader programs are ready.
    /// </summary>
    NimbraRenderView GetOrCreateView(RenderContext context, Camera camera, int frame)
    {
        NBRPRenderConfig config = GetConfig(camera);
        NimbraRenderView? view = GetRenderView(camera.GetInstanceID());
        // A configuration that another camera uses may still need programs that have not been compiled.
        bool isIncluded = context.IsIncluded(config, isRequired: view?.HasUsed(config) != false, camera);
        view ??= new(camera, config);
        views[camera.GetInstanceID()] = (view, frame);
        if (isIncluded)
            view.SetConfig(config);
        return view;
    }

    /// <summary>
    /// Returns the configuration of a camera. Cameras without the additional component use the default; cameras whose component
    /// makes no choice use the first configuration of the list.
    /// </summary>
    NBRPRenderConfig GetConfig(Camera camera)
    {
        NBRPRenderConfig? config = camera.GetComponent<NimbraAdditionalCameraData>() is { } additionalData
            ? asset.configArray.ElementAtOrDefault(Math.Max(additionalData.renderConfigIndex, 0))
            : asset.renderConfig;
        return config.Exists()
            ? config
            : throw new InvalidOperationException("RenderConfig is Null Or Some Render Feature Is Null");
    }

    void RemoveUnusedRenderView(int frame)
    {
        viewsToRemove.Clear();
        foreach (var (id, (view, lastFrame)) in views)
            if (frame - lastFrame > MaxUnusedFrames || !view.Camera.Exists())
                viewsToRemove.Add(id);
        foreach (int id in viewsToRemove)
            RemoveRenderViewByCameraStatus(id);
    }
}
