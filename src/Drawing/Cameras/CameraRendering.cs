using System.Diagnostics;

namespace Engine.Rendering;

/// <summary>
/// Renders cameras through the pipeline in use. It is made when its asset is first used, and anew when another asset has
/// been set. Without any asset nothing is drawn.
/// </summary>
public static class CameraRendering
{
    /// <summary>Between two rehearsals.</summary>
    static readonly TimeSpan pause = TimeSpan.FromMilliseconds(100);

    /// <summary>Then the player wonders whether his wish was heard, and sees the new pipeline though things are still missing in it.</summary>
    static readonly TimeSpan patience = TimeSpan.FromSeconds(8);

    static readonly RenderContext context = new();
    static readonly List<Camera> cameras = [];
    static PipelineAssetBase? usedAsset;
    static PipelineBase? pipeline;

    /// <summary>Is shown until the driver is ready for all that the one in use draws.</summary>
    static PipelineBase? former;

    /// <summary>The former one belongs to another asset.</summary>
    static bool isOther;

    static long changed;
    static long rehearsed;

    /// <summary>Scenes that have come to others since the last frame.</summary>
    static readonly List<Scene?> added = [];
    static bool isSceneNew = true;
    static bool canWait;

    /// <summary>A camera is about to render outside of the frame's own turn: what it sees has to be made ready now.</summary>
    public static event Action? RenderingNow;

    static CameraRendering() =>
        SceneManager.SceneLoaded += static (scene, mode) =>
        {
            if (mode == LoadSceneMode.Single)
                isSceneNew = true;
            else
                added.Add(scene);
        };

    /// <summary>The step of the frame that renders all running cameras.</summary>
    public static void RenderFrame()
    {
        Device.FitScreen();
        cameras.Clear();
        cameras.AddRange(Camera.Running);
        cameras.RemoveAll(static camera => !camera.Exists());
        // A scene begins with a complete picture; one that comes to others does if it brings a camera.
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
        // Without a camera, what is drawn later would lie over its own last picture.
        if (!Device.Screen.IsDrawn)
            Device.Screen.Clear(Color.black);
        QueuedMesh.EndFrame();
        // Cameras do that when they cull. Without one, whatever is destroyed would stay in memory until the next comes.
        RendererTable.Refresh();
    }

    /// <summary>
    /// Draws what no camera shows. New things can come later here, too: it returns false when something is missing, and the next frame has to
    /// do the same again.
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
                // It has drawn nothing in its rehearsals, whatever it has kept of them.
                current.Dispose();
                // Where only parts are new, the pipeline that has them goes on with all that it has drawn.
                pipeline = current = isOther ? usedAsset!.CreatePipeline() : last;
            }
            context.AdmitRehearsed();
        }
        // Also without any: what has been drawn for cameras that are gone has to be freed.
        current?.Render(context, cameras);
    }

    /// <summary>Lets the driver be prepared for all that the pipeline draws, and tells whether that is done.</summary>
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

    /// <summary>Renders one camera now, running or not.</summary>
    /// <param name="canWait">It is rendered again if anything is missing.</param>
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
        // Another pipeline of the same asset finds out what new parts need.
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
