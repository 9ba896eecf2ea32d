using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Colors the light that passes through transparent objects. Draws the colors of these objects from the view of the light, to a
/// texture that matches the light's shadow map. In a configuration, this feature must follow the features that draw the shadow
/// maps.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureTransparentShadowColor : INBRPRenderFeature
{
    [ScriptApi]
    public enum Type
    {
        Directional = 0,
        Spot = 1,
    }

    const string Receiver = "TRANSPARENT_SHADOW_RECEIVER";

    static readonly ShaderTagId[] needRenderedTags =
    [
        NBRPShaderTags._ShaderTagUniversalForwardOnly,
        NBRPShaderTags._ShaderTagSRPDefaultUnlit,
        NBRPShaderTags._ShaderTagUniversalForward,
    ];
    static readonly Color clearColor = new(1f, 1f, 1f, 0f);

    /// <summary>The layers whose transparent objects color the light.</summary>
    public LayerMask m_Layer;

    /// <summary>Specifies whose light is colored: that of the main light or that of all spot lights.</summary>
    public Type m_LightType;

    readonly SetUpFunc<DummyData> setUp;
    readonly RenderFunc<DummyData> render;

    public RenderFeatureTransparentShadowColor() => (setUp, render) = (SetUp, Render);

    string ShadowPass =>
        m_LightType == Type.Spot ? RenderPassNameConst.AdditionalLightShadowPass : RenderPassNameConst.MainLightCSMPass;

    /// <summary>Returns whether the feature is active. The transparent objects need not be visible to the camera.</summary>
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_Layer.value != 0;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (graph.HasRenderPass(ShadowPass))
            graph.AddRenderPass(
                RenderPassNameConst.TransparentShadowColorPass,
                InjectPoint.RenderTransparentShadowColor,
                setUp,
                render
            );
    }

    void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        bool isSpot = m_LightType == Type.Spot;
        var (width, height) = isSpot
            ? (AdditionalLightShadow.renderTargetWidth, AdditionalLightShadow.renderTargetHeight)
            : (MainLightCSM.renderTargetWidth, MainLightCSM.renderTargetHeight);
        TextureDesc desc = new(width, height) { colorFormat = GraphicsFormat.R8G8B8A8_UNorm };
        ResourceProxy colors = ctx.graph.CreateTexture(RTNameConst.MainLightTransparentShadowColor, desc);
        ctx.pass.OutputTextureAsColor(colors, ClearFlags.Color, clearColor);
        // Use the shadow map as the depth buffer, so that transparent objects behind opaque ones have no effect.
        ctx.pass.OutputTextureAsDepth(isSpot ? RTNameConst.AdditionalLightShadowMap : RTNameConst.MainLightShadowMap);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.EnableKeyword(Receiver);
        if (m_LightType == Type.Spot)
        {
            foreach (ref readonly ShadowSlice slice in AdditionalLightShadow.Slices)
                if (ctx.graph.FrameData.lightData.visibleLights[slice.LightIndex].lightType == LightType.Spot)
                    DrawTile(ctx, slice.Data);
        }
        else
            foreach (ref readonly ShadowSliceData slice in MainLightCSM.shadowSliceData.AsSpan())
                if (slice.resolution > 0)
                    DrawTile(ctx, slice);
        ctx.cmd.DisableKeyword(Receiver);
        ctx.RestoreView();
    }

    void DrawTile(PassRenderContext ctx, in ShadowSliceData slice)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        ctx.cmd.SetViewport(new(slice.offsetX, slice.offsetY, slice.resolution, slice.resolution));
        ctx.cmd.SetViewProjection(slice.viewMatrix, slice.projectionMatrix);
        ctx.context.DrawShadowCasters(
            frame.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(needRenderedTags, frame, SortingCriteria.CommonTransparent),
            NBRPRenderUtils.TransparentFilterSetting with
            {
                layerMask = m_Layer.value,
            },
            slice.splitData
        );
    }
}
