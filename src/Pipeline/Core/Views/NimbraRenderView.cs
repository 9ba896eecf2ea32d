using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the frames of one camera: collects the frame's data, then runs the render graph. The view exists as long as the camera
/// is rendered, so that frames can use the results of earlier ones.
/// </summary>
public sealed partial class NimbraRenderView
{
    readonly NBRPRenderGraph renderGraph;
    readonly NBRPRenderingData renderData = new();
    readonly List<NBRPRenderConfig> usedConfigs = [];
    NBRPRenderConfig? renderConfig;

    public NimbraRenderView(Camera camera, NBRPRenderConfig config)
    {
        Camera = camera;
        bool mergesPasses = config.m_TBDRRendering && DeviceUtils.DeviceSupportTBDR();
        renderGraph = NBRPRenderGraphFactory.Create(
            mergesPasses ? NBRPRenderGraphType.RenderGraphTBDR : NBRPRenderGraphType.RenderGraphIMR
        )!;
        SetConfig(config);
        FullScreenBlitter.Initialize(config.m_CoreBlitPS, config.m_CoreBlitColorAndDepthPS);
    }

    public Camera Camera { get; }

    internal SharedFrame OwnFrame { get; } = new();

    /// <summary>Returns whether the camera has already been rendered with a configuration.</summary>
    internal bool HasUsed(NBRPRenderConfig config) => usedConfigs.Contains(config);

    public void SetConfig(NBRPRenderConfig config)
    {
        if (config == renderConfig)
            return;
        if (config.DoCheck())
            Debug.LogError("RenderConfig is Null Or Some Render Feature Is Null", config);
        config.AddView();
        renderConfig?.RemoveView();
        renderConfig = config;
        if (!HasUsed(config))
            usedConfigs.Add(config);
        // The stored background was rendered with a different configuration.
        renderData.addtionalCameraData.hasStaticBackground = false;
    }

    /// <summary>Sets the render target of the graph: the camera's target texture or the screen.</summary>
    public void SetUpRenderTarget(Camera camera) =>
        renderGraph.SetUpPersistentResource(camera.targetTexture.Exists() ? camera.targetTexture : RenderTargetId.CameraTarget);

    /// <summary>
    /// Renders a frame. Does nothing if the camera cannot render at the moment, for example because its viewport is empty.
    /// </summary>
    /// <param name="sharedFrame">The shared frame to which the camera draws: its own, or that of an earlier camera.</param>
    public void Render(RenderContext context, Camera camera, int frameCount, SharedFrame sharedFrame)
    {
        renderData.sharedFrame = sharedFrame;
        CommandBuffer cmd = CommandBufferPool.Get(camera.name);
        try
        {
            if (!PrepareRenderingData(context, camera, frameCount))
                return;
            renderGraph.Render(context, cmd, renderData, renderConfig!);
            context.Execute(cmd);
            context.Submit();
        }
        finally
        {
            CommandBufferPool.Release(cmd);
        }
    }

    /// <summary>Releases all resources. Call this when the camera is no longer rendered.</summary>
    public void CleanUp()
    {
        renderGraph.CleanUp();
        renderData.lightCookieManager?.Dispose();
        renderData.lightCookieManager = null;
        renderData.atmosphereColors.Release();
        renderConfig?.RemoveView();
        renderConfig = null;
    }
}
