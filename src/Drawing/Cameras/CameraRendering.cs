using System.Diagnostics;

namespace Engine.Rendering;

/// <summary>
/// Renders cameras with the current render pipeline. The pipeline is created when its asset is first used, and replaced when
/// another asset is set. Without an asset, nothing is drawn.
/// </summary>
public static class CameraRendering
{
    /// <summary>The time between two warm-up runs.</summary>
    static readonly TimeSpan warmUpInterval = TimeSpan.FromMilliseconds(100);

    /// <summary>
    /// The time after which the new pipeline is shown even if objects are still missing, so that a player who changed a setting
    /// sees an effect.
    /// </summary>
    static readonly TimeSpan warmUpTimeout = TimeSpan.FromSeconds(8);

    static readonly RenderContext context = new();
    static readonly List<Camera> cameras = [];
    static PipelineAssetBase? pipelineAsset;
    static PipelineBase? pipeline;

    /// <summary>The previous pipeline, which renders until the new pipeline can be shown. See <see cref="IsReady"/>.</summary>
    static PipelineBase? previousPipeline;

    /// <summary>Whether the previous pipeline was created from a different asset.</summary>
    static bool isAssetNew;

    static long changeTime;
    static long lastWarmUpTime;

    /// <summary>The scenes that were loaded additively since the last frame.</summary>
    static readonly List<Scene?> addedScenes = [];
    static bool isSceneNew = true;
    static bool canSkipDraws;

    /// <summary>
    /// Raised before a camera renders outside of the regular frame step. Listeners must update everything that the camera could
    /// see.
    /// </summary>
    public static event Action? RenderingImmediately;

    static CameraRendering() =>
        SceneManager.SceneLoaded += static (scene, mode) =>
        {
            if (mode == LoadSceneMode.Single)
                isSceneNew = true;
            else
                addedScenes.Add(scene);
        };

    /// <summary>Renders all enabled cameras. This is one of the steps of a frame.</summary>
    public static void RenderFrame()
    {
        Device.BeginFrame();
        cameras.Clear();
        cameras.AddRange(Camera.EnabledCameras);
        cameras.RemoveAll(static camera => !camera.Exists());
        // The first frame of a scene must be complete. For an additively loaded scene, this only applies if it contains a camera.
        isSceneNew |= cameras.Exists(static camera => addedScenes.Contains(camera.sceneObject.scene));
        DriverWarmUp.BeginFrame();
        DriverWarmUp.CanSkipDraws = canSkipDraws = Device.CompilesInBackground && !isSceneNew;
        isSceneNew = false;
        addedScenes.Clear();
        long missing = DriverWarmUp.MissingDraws;
        RenderCameras();
        if (DriverWarmUp.MissingDraws == missing)
            RendererTable.DiscardPreviousMaterials();
        DriverWarmUp.CanSkipDraws = false;
        RenderTargets.CameraTarget = null;
        RenderTargets.Finish();
        // Without a camera, later draws would appear on top of the previous frame.
        if (!Device.Screen.WasDrawn)
            Device.Screen.Clear(Color.black);
        SingleFrameMesh.EndFrame();
        // Culling normally refreshes the table. Without a camera, destroyed renderers would stay in memory.
        RendererTable.Refresh();
    }

    /// <summary>
    /// Executes commands that belong to no camera. Returns false if draws are missing because the driver is not ready; the caller
    /// must then execute the commands again in the next frame.
    /// </summary>
    public static bool DrawWithoutCamera(CommandBuffer commands)
    {
        long missing = DriverWarmUp.MissingDraws;
        DriverWarmUp.CanSkipDraws = DriverWarmUp.CanSkipAnyDraw = canSkipDraws && Device.CompilesInBackground;
        Graphics.ExecuteCommandBuffer(commands);
        DriverWarmUp.CanSkipDraws = DriverWarmUp.CanSkipAnyDraw = false;
        return DriverWarmUp.MissingDraws == missing;
    }

    static void RenderCameras()
    {
        PipelineBase? current = GetCurrentPipeline();
        if (previousPipeline is not null)
        {
            if (current is not null && DriverWarmUp.CanSkipDraws && !IsReady(current))
            {
                previousPipeline.Render(context, cameras);
                return;
            }
            PipelineBase shownPipeline = previousPipeline;
            previousPipeline = null;
            if (isAssetNew || current is null)
                shownPipeline.Dispose();
            if (current is not null)
            {
                // Discard the instance that only did warm-up runs: any state that it stored describes frames that were never
                // drawn.
                current.Dispose();
                // If the asset is the same and only features were added, continue with the previous pipeline and its history.
                pipeline = current = isAssetNew ? pipelineAsset!.CreatePipeline() : shownPipeline;
            }
            context.IncludeWarmedUpFeatures();
        }
        // Call the pipeline even without cameras, so that it can release the resources of removed cameras.
        current?.Render(context, cameras);
    }

    /// <summary>
    /// Does a warm-up run, which prepares the driver for everything that the pipeline draws, at most once per
    /// <see cref="warmUpInterval"/>. Returns whether the pipeline can be shown.
    /// </summary>
    static bool IsReady(PipelineBase newPipeline)
    {
        if (Stopwatch.GetElapsedTime(lastWarmUpTime) < warmUpInterval)
            return false;
        var (notReadyBefore, blockingBefore) = (DriverWarmUp.NotReadyDraws, DriverWarmUp.BlockingDraws);
        DriverWarmUp.IsWarmUpRun = true;
        context.BeginWarmUp();
        try
        {
            newPipeline.Render(context, cameras);
        }
        finally
        {
            DriverWarmUp.IsWarmUpRun = false;
            lastWarmUpTime = Stopwatch.GetTimestamp();
        }
        return DriverWarmUp.NotReadyDraws == notReadyBefore
            || DriverWarmUp.BlockingDraws == blockingBefore && Stopwatch.GetElapsedTime(changeTime) > warmUpTimeout;
    }

    /// <summary>Renders a camera immediately, even if it is disabled.</summary>
    /// <param name="canSkip">Whether draws may be missing because the caller renders the camera again.</param>
    internal static void Render(Camera camera, bool canSkip)
    {
        RenderingImmediately?.Invoke();
        var (previousTarget, couldSkipDraws, couldSkipAnyDraw) = (
            RenderTargets.CameraTarget,
            DriverWarmUp.CanSkipDraws,
            DriverWarmUp.CanSkipAnyDraw
        );
        DriverWarmUp.CanSkipDraws = DriverWarmUp.CanSkipAnyDraw = canSkip && Device.CompilesInBackground;
        try
        {
            GetCurrentPipeline()?.Render(context, new List<Camera> { camera });
        }
        finally
        {
            (RenderTargets.CameraTarget, DriverWarmUp.CanSkipDraws, DriverWarmUp.CanSkipAnyDraw) = (
                previousTarget,
                couldSkipDraws,
                couldSkipAnyDraw
            );
        }
    }

    static PipelineBase? GetCurrentPipeline()
    {
        PipelineAssetBase? asset = GraphicsSettings.renderPipelineAsset;
        // For new features of the same asset, a second pipeline instance does the warm-up runs.
        if (pipelineAsset != asset || context.HasExcludedFeatures && previousPipeline is null)
        {
            if (previousPipeline is null && pipelineAsset.Exists() && Device.CompilesInBackground)
                previousPipeline = pipeline;
            else
                pipeline?.Dispose();
            pipeline = null;
            isAssetNew = pipelineAsset != asset;
            pipelineAsset = asset;
            changeTime = Stopwatch.GetTimestamp();
        }
        if (asset.Exists())
            pipeline ??= asset.CreatePipeline();
        return pipeline;
    }
}
