using System.Diagnostics;

namespace Engine.Rendering;

/// <summary>
/// Renders cameras with the current render pipeline. The pipeline is created when its asset is first used, and replaced when
/// another asset is set. Without an asset, nothing is drawn.
/// </summary>
public static class CameraRendering
{
    /// <summary>The time between two warm-up runs.</summary>
    static readonly TimeSpan pause = TimeSpan.FromMilliseconds(100);

    /// <summary>
    /// After this time, the new pipeline is shown even if objects are still missing, so that a player who changed a setting sees
    /// an effect.
    /// </summary>
    static readonly TimeSpan patience = TimeSpan.FromSeconds(8);

    static readonly RenderContext context = new();
    static readonly List<Camera> cameras = [];
    static PipelineAssetBase? usedAsset;
    static PipelineBase? pipeline;

    /// <summary>
    /// The previous pipeline. It stays visible until the driver is ready for everything that the new pipeline draws.
    /// </summary>
    static PipelineBase? former;

    /// <summary>Whether the previous pipeline was created from a different asset.</summary>
    static bool isOther;

    static long changed;
    static long rehearsed;

    /// <summary>The scenes that were loaded additively since the last frame.</summary>
    static readonly List<Scene?> added = [];
    static bool isSceneNew = true;
    static bool canWait;

    /// <summary>
    /// Raised before a camera renders outside of the regular frame step. Listeners must update everything that the camera could
    /// see.
    /// </summary>
    public static event Action? RenderingNow;

    static CameraRendering() =>
        SceneManager.SceneLoaded += static (scene, mode) =>
        {
            if (mode == LoadSceneMode.Single)
                isSceneNew = true;
            else
                added.Add(scene);
        };

    /// <summary>Renders all enabled cameras. This is one of the steps of a frame.</summary>
    public static void RenderFrame()
    {
        Device.FitScreen();
        cameras.Clear();
        cameras.AddRange(Camera.Running);
        cameras.RemoveAll(static camera => !camera.Exists());
        // The first frame of a scene must be complete. For an additively loaded scene, this only applies if it contains a camera.
        isSceneNew |= cameras.Exists(static camera => added.Contains(camera.sceneObject.scene));
        FirstDraws.BeginFrame();
        FirstDraws.CanWait = canWait = Device.DrawsNewThingsLater && !isSceneNew;
        isSceneNew = false;
        added.Clear();
        long missing = FirstDraws.Missing;
        RenderCameras();
        if (FirstDraws.Missing == missing)
            RendererTable.ForgetFormer();
        FirstDraws.CanWait = false;
        RenderTargets.CameraTarget = null;
        RenderTargets.Finish();
        // Without a camera, later draws would appear on top of the previous frame.
        if (!Device.Screen.IsDrawn)
            Device.Screen.Clear(Color.black);
        QueuedMesh.EndFrame();
        // Culling normally refreshes the table. Without a camera, destroyed renderers would stay in memory.
        RendererTable.Refresh();
    }

    /// <summary>
    /// Executes commands that belong to no camera. Returns false if draws are missing because the driver is not ready; the caller
    /// must then execute the commands again in the next frame.
    /// </summary>
    public static bool DrawBeside(CommandBuffer commands)
    {
        long missing = FirstDraws.Missing;
        FirstDraws.CanWait = FirstDraws.AnyCanBeMissing = canWait && Device.DrawsNewThingsLater;
        Graphics.ExecuteCommandBuffer(commands);
        FirstDraws.CanWait = FirstDraws.AnyCanBeMissing = false;
        return FirstDraws.Missing == missing;
    }

    static void RenderCameras()
    {
        PipelineBase? current = CurrentPipeline();
        if (former is not null)
        {
            if (current is not null && FirstDraws.CanWait && !IsReady(current))
            {
                former.Render(context, cameras);
                return;
            }
            PipelineBase last = former;
            former = null;
            if (isOther || current is null)
                last.Dispose();
            if (current is not null)
            {
                // Discard the instance that only did warm-up runs: any state that it stored describes frames that were never
                // drawn.
                current.Dispose();
                // If the asset is the same and only features were added, continue with the previous pipeline and its history.
                pipeline = current = isOther ? usedAsset!.CreatePipeline() : last;
            }
            context.AdmitRehearsed();
        }
        // Call the pipeline even without cameras, so that it can release the resources of removed cameras.
        current?.Render(context, cameras);
    }

    /// <summary>
    /// Does a warm-up run, which prepares the driver for everything that the pipeline draws. Returns whether the pipeline can be
    /// shown.
    /// </summary>
    static bool IsReady(PipelineBase next)
    {
        if (Stopwatch.GetElapsedTime(rehearsed) < pause)
            return false;
        var (unready, awaited) = (FirstDraws.Unready, FirstDraws.Awaited);
        FirstDraws.IsRehearsal = true;
        context.BeginRehearsal();
        try
        {
            next.Render(context, cameras);
        }
        finally
        {
            FirstDraws.IsRehearsal = false;
            rehearsed = Stopwatch.GetTimestamp();
        }
        return FirstDraws.Unready == unready || FirstDraws.Awaited == awaited && Stopwatch.GetElapsedTime(changed) > patience;
    }

    /// <summary>Renders a camera immediately, even if it is disabled.</summary>
    /// <param name="canWait">Whether draws may be missing because the caller renders the camera again.</param>
    internal static void Render(Camera camera, bool canWait)
    {
        RenderingNow?.Invoke();
        var (target, couldWait, couldBeMissing) = (RenderTargets.CameraTarget, FirstDraws.CanWait, FirstDraws.AnyCanBeMissing);
        FirstDraws.CanWait = FirstDraws.AnyCanBeMissing = canWait && Device.DrawsNewThingsLater;
        try
        {
            CurrentPipeline()?.Render(context, new List<Camera> { camera });
        }
        finally
        {
            (RenderTargets.CameraTarget, FirstDraws.CanWait, FirstDraws.AnyCanBeMissing) = (target, couldWait, couldBeMissing);
        }
    }

    static PipelineBase? CurrentPipeline()
    {
        PipelineAssetBase? asset = GraphicsSettings.renderPipelineAsset;
        // For new features of the same asset, a second pipeline instance does the warm-up runs.
        if (usedAsset != asset || context.HasNewParts && former is null)
        {
            if (former is null && usedAsset.Exists() && Device.DrawsNewThingsLater)
                former = pipeline;
            else
                pipeline?.Dispose();
            pipeline = null;
            isOther = usedAsset != asset;
            usedAsset = asset;
            changed = Stopwatch.GetTimestamp();
        }
        if (asset.Exists())
            pipeline ??= asset.CreatePipeline();
        return pipeline;
    }
}
