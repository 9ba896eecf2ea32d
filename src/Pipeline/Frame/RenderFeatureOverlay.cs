using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the camera's overlay texture, for example a video, over the finished frame and below the UI.</summary>
[ScriptApi]
public sealed class RenderFeatureOverlay : INBRPRenderFeature
{
    static readonly int size = Shader.PropertyToID("_Size");

    readonly RenderFunc<DummyData> render;

    /// <summary>
    /// The material that draws "_MainTex" in the center of the target. "_Size" is the size as a fraction of the target.
    /// </summary>
    public Material? m_Material;

    public RenderFeatureOverlay() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_Material.Exists() && graph.FrameData.cameraData.camera.overlay.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass("Overlay", InjectPoint.RenderDrawUIObject - 1, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data) =>
        ctx.pass.OutputTextureAsColor(RTNameConst.BackBuffer, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        CameraData cameraData = ctx.graph.FrameData.cameraData;
        Texture texture = cameraData.camera.overlay!;
        // Fit the texture into the target and keep its aspect ratio.
        float relativeAspect = texture.width / (float)texture.height / cameraData.camera.aspect;
        m_Material!.SetVector(size, new(Math.Min(relativeAspect, 1f), Math.Min(1f / relativeAspect, 1f), 0f, 0f));
        m_Material.mainTexture = texture;
        ctx.cmd.SetKeyword(NBRPShaderKeywords.LinearToSRGBConversion, cameraData.needConvertBackBuffer);
        NBRPDrawUtils.DrawFullScreen(ctx, m_Material);
    }
}
