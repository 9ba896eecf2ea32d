using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the frames of one camera: collects the frame's data, then runs the render graph. The view exists as long as the camera
/// is rendered, so that frames can use the results of earlier ones.
/// </summary>
public sealed partial class NimbraRenderView
{
    readonly NBRPRenderGraph m_RenderGraph;
    readonly NBRPRenderingData m_RenderData = new();
    readonly List<NBRPRenderConfig> m_PastConfigs = [];
    NBRPRenderConfig? m_RenderConfig;

    public NimbraRenderView(Camera camera, NBRPRenderConfig config)
    {
        Camera = camera;
        bool mergesPasses = config.m_TBDRRendering && DeviceUtils.DeviceSupportTBDR();
        m_RenderGraph = NBRPRenderGraphFactory.Create(
            mergesPasses ? NBRPRenderGraphType.RenderGraphTBDR : NBRPRenderGraphType.RenderGraphIMR
        )!;
        SetConfig(config);
        FullScreenBlitter.Initialize(config.m_CoreBlitPS, config.m_CoreBlitColorAndDepthPS);
    }

    public Camera Camera { get; }

    internal SharedPicture OwnPicture { get; } = new();

    /// <summary>Returns whether the camera has already been rendered with a configuration.</summary>
    internal bool HasHad(NBRPRenderConfig config) => m_PastConfigs.Contains(config);

    public void SetConfig(NBRPRenderConfig config)
    {
        if (config == m_RenderConfig)
            return;
        if (config.DoCheck())
            Debug.LogError("RenderConfig is Null Or Some Render Feature Is Null", config);
        config.AddView();
        m_RenderConfig?.RemoveView();
        m_RenderConfig = config;
        if (!HasHad(config))
            m_PastConfigs.Add(config);
        // The stored background was rendered with a different configuration.
        m_RenderData.addtionalCameraData.hasStaticBackground = false;
    }

    /// <summary>Sets the render target of the graph: the camera's target texture or the screen.</summary>
    public void SetUpRenderTarget(Camera camera) =>
        m_RenderGraph.SetUpPersistentResource(camera.targetTexture.Exists() ? camera.targetTexture : RenderTargetId.CameraTarget);

    /// <summary>
    /// Renders a frame. Does nothing if the camera cannot render at the moment, for example because its viewport is empty.
    /// </summary>
    /// <param name="picture">The shared frame to which the camera draws: its own, or that of an earlier camera.</param>
    public void Render(RenderContext context, Camera camera, int frameCount, SharedPicture picture)
    {
        m_RenderData.picture = picture;
        CommandBuffer cmd = CommandBufferPool.Get(camera.name);
        try
        {
            if (!PrepareRenderingData(context, camera, frameCount))
                return;
            m_RenderGraph.Render(context, cmd, m_RenderData, m_RenderConfig!);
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
        m_RenderGraph.CleanUp();
        m_RenderData.lightCookieManager?.Dispose();
        m_RenderData.lightCookieManager = null;
        m_RenderData.airLight.Free();
        m_RenderConfig?.RemoveView();
        m_RenderConfig = null;
    }
}
