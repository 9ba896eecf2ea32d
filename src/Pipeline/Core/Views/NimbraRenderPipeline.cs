using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the cameras of a frame, each through a view of its own. What goes wrong with one camera is logged and leaves the
/// others alone. Cameras tagged "UICamera" are drawn by the UI's feature inside the main camera's frame and have no view.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed partial class NimbraRenderPipeline(NimbraRenderPipelineAsset asset) : PipelineBase
{
    /// <summary>How many frames a view outlives the last one in which its camera was rendered.</summary>
    const int UnusedFrames = 300;
    const string UICameraTag = "UICamera";

    /// <summary>By depth; cameras of the same depth stay in their order.</summary>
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
        // A feature can render a camera in the middle of another one's frame.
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

    /// <summary>Blends the volumes for a camera; features read the result while its frame is made.</summary>
    public static void UpdateVolumeFramework(Camera camera)
    {
        LayerMask mask = camera.GetComponent<NimbraAdditionalCameraData>()?.volumeLayerMask ?? LayerMask.All;
        VolumeManager.Update(camera.transform, mask, camera);
    }

    /// <summary>The view of a camera; null before its first frame.</summary>
    public NimbraRenderView? GetRenderView(int instanceId) =>
        m_RenderViewHolder.TryGetValue(instanceId, out var entry) ? entry.View : null;

    /// <summary>The camera does not render any more: frees what its frames have left behind.</summary>
    public void RemoveRenderViewByCameraStatus(int instanceId)
    {
        if (!m_RenderViewHolder.Remove(instanceId, out var entry))
            return;
        // While cameras render, its picture may be the one that is being made. Then it goes when they are through.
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
        // Who hears of it may still change the camera.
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

    /// <summary>The camera's view with the configuration that the camera asks for, as soon as that can be used.</summary>
    NimbraRenderView FindView(RenderContext context, Camera camera, int frame)
    {
        NBRPRenderConfig config = ConfigOf(camera);
        NimbraRenderView? view = GetRenderView(camera.GetInstanceID());
        // Another camera may see other things, for which the driver is not ready.
        bool isAdmitted = context.Admits(config, isNeeded: view?.HasHad(config) != false, camera);
        view ??= new(camera, config);
        m_RenderViewHolder[camera.GetInstanceID()] = (view, frame);
        if (isAdmitted)
            view.SetConfig(config);
        return view;
    }

    /// <summary>A camera that says nothing has the default; one whose component leaves the choice open has the first of the list.</summary>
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
