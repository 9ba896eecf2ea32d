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
    const int UnusedFrames = 300;
    const string UICameraTag = "UICamera";

    /// <summary>Compares cameras by depth. The sort is stable, so cameras with the same depth keep their order.</summary>
    public static readonly Comparison<Camera> cameraComparison = static (a, b) => a.depth.CompareTo(b.depth);

    readonly Dictionary<int, (NimbraRenderView View, int LastFrame)> m_RenderViewHolder = [];
    readonly List<int> m_NeedRemovedView = [];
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
        var outer = (row, next);
        (row, next) = (cameras, 0);
        RenderUpTo(context, cameras.Count);
        (row, next) = outer;
        RemoveUnusedRenderView(frame);
        EndContext(context, cameras);
    }

    public static void SortCameras(List<Camera> cameras)
    {
        for (int i = 1; i < cameras.Count; i++)
        {
            Camera camera = cameras[i];
            int place = i;
            for (; place > 0 && cameraComparison(cameras[place - 1], camera) > 0; place--)
                cameras[place] = cameras[place - 1];
            cameras[place] = camera;
        }
    }

    /// <summary>Blends the volume settings for a camera. Render features read the result during the camera's frame.</summary>
    public static void UpdateVolumeFramework(Camera camera)
    {
        LayerMask mask = camera.GetComponent<NimbraAdditionalCameraData>()?.volumeLayerMask ?? LayerMask.All;
        VolumeManager.Update(camera.transform, mask, camera);
    }

    /// <summary>Returns the view of a camera, or null if the camera has not been rendered yet.</summary>
    public NimbraRenderView? GetRenderView(int instanceId) =>
        m_RenderViewHolder.TryGetValue(instanceId, out var entry) ? entry.View : null;

    /// <summary>Removes the view of a camera that is no longer rendered and releases its resources.</summary>
    public void RemoveRenderViewByCameraStatus(int instanceId)
    {
        if (!m_RenderViewHolder.Remove(instanceId, out var entry))
            return;
        // The view may be in use if cameras are being rendered. In this case, it is removed after all of them.
        if (row.Count > 0)
            m_RenderViewHolder.Add(instanceId, (entry.View, -UnusedFrames - 1));
        else
            entry.View.CleanUp();
    }

    protected override void Dispose(bool disposing)
    {
        foreach (var (view, _) in m_RenderViewHolder.Values)
            view.CleanUp();
        m_RenderViewHolder.Clear();
    }

    void Render(RenderContext context, Camera camera, int frame)
    {
        // Listeners of this event may still change the camera.
        BeginCamera(context, camera);
        try
        {
            NimbraRenderView view = FindView(context, camera, frame);
            view.SetUpRenderTarget(camera);
            UpdateVolumeFramework(camera);
            if (AddsToOthers(camera) && FindPicture(TargetOf(camera)) is { IsOpen: true } others)
                view.Render(context, camera, frame, others);
            else
                RenderPicture(context, camera, frame, view);
        }
        finally
        {
            EndCamera(context, camera);
        }
    }

    /// <summary>
    /// Returns the view of a camera. The requested configuration is applied as soon as its shader programs are ready.
    /// </summary>
    NimbraRenderView FindView(RenderContext context, Camera camera, int frame)
    {
        NBRPRenderConfig config = ConfigOf(camera);
        NimbraRenderView? view = GetRenderView(camera.GetInstanceID());
        // A configuration that another camera uses may still need programs that have not been compiled.
        bool isAdmitted = context.Admits(config, isNeeded: view?.HasHad(config) != false, camera);
        view ??= new(camera, config);
        m_RenderViewHolder[camera.GetInstanceID()] = (view, frame);
        if (isAdmitted)
            view.SetConfig(config);
        return view;
    }

    /// <summary>
    /// Returns the configuration of a camera. Cameras without the additional component use the default; cameras whose component
    /// makes no choice use the first configuration of the list.
    /// </summary>
    NBRPRenderConfig ConfigOf(Camera camera)
    {
        NBRPRenderConfig? config = camera.GetComponent<NimbraAdditionalCameraData>() is { } own
            ? asset.configArray.ElementAtOrDefault(Math.Max(own.renderConfigIndex, 0))
            : asset.renderConfig;
        return config.Exists()
            ? config
            : throw new InvalidOperationException("RenderConfig is Null Or Some Render Feature Is Null");
    }

    void RemoveUnusedRenderView(int frame)
    {
        m_NeedRemovedView.Clear();
        foreach (var (id, (view, lastFrame)) in m_RenderViewHolder)
            if (frame - lastFrame > UnusedFrames || !view.Camera.Exists())
                m_NeedRemovedView.Add(id);
        foreach (int id in m_NeedRemovedView)
            RemoveRenderViewByCameraStatus(id);
    }
}
