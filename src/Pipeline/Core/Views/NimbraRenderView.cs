using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders one camera: finds out everything about its frame, then has the render graph make the picture. It lives as long
/// as the camera is rendered, so that frames can use what earlier ones have left.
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

    /// <summary>The camera has been rendered with it.</summary>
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
        // What is kept of the camera's picture was made in another way.
        m_RenderData.addtionalCameraData.hasStaticBackground = false;
    }

    /// <summary>Tells the graph where the picture goes: into the camera's texture or to the screen.</summary>
    public void SetUpRenderTarget(Camera camera) =>
        m_RenderGraph.SetUpPersistentResource(camera.targetTexture.Exists() ? camera.targetTexture : RenderTargetId.CameraTarget);

    /// <summary>Renders a frame; a camera that cannot show anything at the moment draws nothing.</summary>
    /// <param name="picture">What the camera draws on: its own picture, or that of an earlier camera.</param>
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

    /// <summary>The camera is not rendered any more: frees everything that its frames have left behind.</summary>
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
