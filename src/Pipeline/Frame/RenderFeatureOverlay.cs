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
        CameraData view = ctx.graph.FrameData.cameraData;
        Texture picture = view.camera.overlay!;
        // Fit the texture into the target and keep its aspect ratio.
        float shape = picture.width / (float)picture.height / view.camera.aspect;
        m_Material!.SetVector(size, new(Math.Min(shape, 1f), Math.Min(1f / shape, 1f), 0f, 0f));
        m_Material.mainTexture = picture;
        ctx.cmd.SetKeyword(NBRPShaderKeywords.LinearToSRGBConversion, view.needConvertBackBuffer);
        NBRPDrawUtils.DrawFullScreen(ctx, m_Material);
    }
}
