namespace Engine.Rendering;

/// <summary>
/// Renders cameras through the pipeline in use. It is made when its asset is first used, and anew when another asset has
/// been set. Without any asset nothing is drawn.
/// </summary>
public static class CameraRendering
{
    /// <summary>Then only what has just come into view can be missing.</summary>
    const int MostRehearsals = 4;

    static readonly RenderContext context = new();
    static readonly List<Camera> cameras = [];
    static PipelineAssetBase? usedAsset;
    static PipelineBase? pipeline;

    /// <summary>Is shown until the driver is ready for all that the one in use draws.</summary>
    static PipelineBase? former;

    static int rehearsals;
    static Task preparing = Task.CompletedTask;
    static bool isSceneNew = true;

    static CameraRendering() => SceneManager.SceneLoaded += static (_, _) => isSceneNew = true;

    /// <summary>The step of the frame that renders all running cameras.</summary>
    public static void RenderFrame()
    {
        Device.FitScreen();
        cameras.Clear();
        cameras.AddRange(Camera.Running);
        cameras.RemoveAll(static camera => !camera.Exists());
        // A scene begins with a complete picture.
        FirstDraws.CanWait = Device.DrawsNewThingsLater && !isSceneNew;
        isSceneNew = false;
        RenderCameras();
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

    static void RenderCameras()
    {
        PipelineBase? current = CurrentPipeline();
        bool isReady = rehearsals == MostRehearsals && preparing.IsCompleted;
        bool isHidden = former is not null && current is not null && FirstDraws.CanWait && !isReady;
        if (isHidden && !Rehearse(current!))
        {
            former!.Render(context, cameras);
            return;
        }
        former?.Dispose();
        former = null;
        // Also without any: what has been drawn for cameras that are gone has to be freed.
        if (!isHidden)
            current?.Render(context, cameras);
    }

    /// <summary>Renders a frame that is only shown when it is complete.</summary>
    static bool Rehearse(PipelineBase next)
    {
        if (!preparing.IsCompleted)
            return false;
        rehearsals++;
        long missing = FirstDraws.Missing;
        FirstDraws.AnyCanBeMissing = true;
        next.Render(context, cameras);
        FirstDraws.AnyCanBeMissing = false;
        preparing = FirstDraws.AllBegun();
        return FirstDraws.Missing == missing;
    }

    /// <summary>Renders one camera now, running or not.</summary>
    internal static void Render(Camera camera)
    {
        var (target, canWait) = (RenderTargets.CameraTarget, FirstDraws.CanWait);
        FirstDraws.CanWait = false;
        CurrentPipeline()?.Render(context, new List<Camera> { camera });
        (RenderTargets.CameraTarget, FirstDraws.CanWait) = (target, canWait);
    }

    static PipelineBase? CurrentPipeline()
    {
        PipelineAssetBase? asset = GraphicsSettings.renderPipelineAsset;
        if (usedAsset != asset)
        {
            if (former is null && usedAsset.Exists() && Device.DrawsNewThingsLater)
                former = pipeline;
            else
                pipeline?.Dispose();
            pipeline = null;
            usedAsset = asset;
            rehearsals = 0;
        }
        if (asset.Exists())
            pipeline ??= asset.CreatePipeline();
        return pipeline;
    }
}
