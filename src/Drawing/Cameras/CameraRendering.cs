namespace Engine.Rendering;

/// <summary>
/// Renders cameras through the pipeline in use. It is made when its asset is first used, and anew when another asset has
/// been set. Without any asset nothing is drawn.
/// </summary>
public static class CameraRendering
{
    static readonly RenderContext context = new();
    static readonly List<Camera> cameras = [];
    static PipelineAssetBase? usedAsset;
    static PipelineBase? pipeline;

    /// <summary>The step of the frame that renders all running cameras.</summary>
    public static void RenderFrame()
    {
        Device.FitScreen();
        cameras.Clear();
        cameras.AddRange(Camera.Running);
        cameras.RemoveAll(static camera => !camera.Exists());
        // Also without any: what has been drawn for cameras that are gone has to be freed.
        CurrentPipeline()?.Render(context, cameras);
        RenderTargets.CameraTarget = null;
        RenderTargets.Finish();
        // Without a camera, what is drawn later would lie over its own last picture.
        if (!Device.Screen.IsDrawn)
            Device.Screen.Clear(Color.black);
        QueuedMesh.EndFrame();
        // Cameras do that when they cull. Without one, whatever is destroyed would stay in memory until the next comes.
        RendererTable.Refresh();
    }

    /// <summary>Renders one camera now, running or not.</summary>
    internal static void Render(Camera camera)
    {
        RenderTexture? target = RenderTargets.CameraTarget;
        CurrentPipeline()?.Render(context, new List<Camera> { camera });
        RenderTargets.CameraTarget = target;
    }

    static PipelineBase? CurrentPipeline()
    {
        PipelineAssetBase? asset = GraphicsSettings.renderPipelineAsset;
        if (usedAsset != asset)
        {
            pipeline?.Dispose();
            pipeline = null;
            usedAsset = asset;
        }
        if (asset.Exists())
            pipeline ??= asset.CreatePipeline();
        return pipeline;
    }
}
