using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws a veil over the scene and selected characters on top of it, some of them with an outline. <see cref="CutinAsset"/>
/// contains the settings.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureCutinEffect : INBRPRenderFeature
{
    const string passName = "CutinEffect";

    /// <summary>The stencil bit that marks the pixels of characters, so that outlines are only drawn around them.</summary>
    const int FigureBit = 1;

    static readonly int _fadeColorID = Shader.PropertyToID("_fadeColor");
    static readonly int _outlineColor = Shader.PropertyToID("_OutlineColor");
    static readonly int _outline = Shader.PropertyToID("_Outline");
    static readonly int _outlineIntensity = Shader.PropertyToID("_Intensity");

    static readonly ShaderTagId[] shaderTagId =
    [
        new("UniversalForward"),
        new("LightweightForward"),
        new("SRPDefaultUnlit"),
        new("UniversalForwardOnly"),
    ];
    static readonly ShaderTagId[] shaderTagIdWithClip = [.. shaderTagId, new("OutLine")];

    static readonly RenderStateBlock marking = new()
    {
        mask = RenderStateMask.Stencil,
        stencilState = new(readMask: 0, writeMask: FigureBit, pass: StencilOp.Replace),
        stencilReference = FigureBit,
    };
    static readonly RenderStateBlock aroundFigures = new()
    {
        mask = RenderStateMask.Stencil,
        stencilState = new(readMask: FigureBit, writeMask: 0, compare: CompareFunction.NotEqual),
        stencilReference = FigureBit,
    };

    readonly RenderFunc<DummyData> render;

    public CutinSettings cutinsettings = new();

    public DRenderFeatureCutinEffect() => render = Render;

    public static bool enable
    {
        get => CutinAsset.enable;
        set => CutinAsset.enable = value;
    }
    public static float fadeAlpha
    {
        get => CutinAsset.fadeAlpha;
        set => CutinAsset.fadeAlpha = value;
    }
    public static double fadeTimeEnd
    {
        get => CutinAsset.fadeTimeEnd;
        set => CutinAsset.fadeTimeEnd = value;
    }
    public static double fadeTimeStart
    {
        get => CutinAsset.fadeTimeStart;
        set => CutinAsset.fadeTimeStart = value;
    }
    public static float srcFadeAlpha
    {
        get => CutinAsset.srcFadeAlpha;
        set => CutinAsset.srcFadeAlpha = value;
    }
    public static Color outlineColor
    {
        get => CutinAsset.outlineColor;
        set => CutinAsset.outlineColor = value;
    }
    public static float outlineScale
    {
        get => CutinAsset.outlineScale;
        set => CutinAsset.outlineScale = value;
    }
    public static float outlineIntensity
    {
        get => CutinAsset.outlineIntensity;
        set => CutinAsset.outlineIntensity = value;
    }
    public static bool isAlphaClip
    {
        get => CutinAsset.isAlphaClip;
        set => CutinAsset.isAlphaClip = value;
    }

    int Figures => cutinsettings.layerMask.value | cutinsettings.layerOutline.value;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && CutinAsset.enable
        && (Shows(graph, Figures) || HasVeil(graph) && (CutinAsset.VeilAlpha > 0f || fadeAlpha > 0f));

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(passName, (int)DInjectPoint.RenderCutinEffect, SetUp, render);

    /// <summary>
    /// Returns whether this camera draws the veil. It is drawn once per frame of the window, no matter how many cameras draw to
    /// it. Cameras with a target texture, for example for portraits, have no veil.
    /// </summary>
    static bool HasVeil(NBRPRenderGraph graph) => graph.FrameData.cameraData is { drawsOver: false, camera.IsForWindow: true };

    static bool Shows(NBRPRenderGraph graph, int layers) => (graph.FrameData.visibleLayerMasks & (uint)layers) != 0;

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        float alpha = CutinAsset.VeilAlpha;
        if (alpha > 0f && HasVeil(ctx.graph) && cutinsettings.material is { } veil)
        {
            Color color = cutinsettings.fadeColor.linear;
            veil.SetVector(_fadeColorID, new(color.r, color.g, color.b, alpha));
            NBRPDrawUtils.DrawFullScreen(ctx, veil);
        }
        if (!Shows(ctx.graph, Figures))
            return;
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.InFog);
        if (isAlphaClip)
        {
            ctx.cmd.SetGlobalColor(_outlineColor, outlineColor.linear);
            ctx.cmd.SetGlobalFloat(_outline, outlineScale);
            ctx.cmd.SetGlobalFloat(_outlineIntensity, outlineIntensity);
            Draw(ctx, shaderTagIdWithClip, RenderQueueRange.opaque, Figures);
        }
        else
            Draw(ctx, shaderTagId, RenderQueueRange.opaque, Figures, marking);
        Draw(ctx, shaderTagId, RenderQueueRange.transparent, Figures);
        if (!isAlphaClip && Shows(ctx.graph, cutinsettings.layerOutline.value))
            DrawOutlines(ctx);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.InFog);
    }

    void DrawOutlines(PassRenderContext ctx)
    {
        if (cutinsettings.outlineMaterialOpaque is not { } outline)
            return;
        outline.SetVector(_outlineColor, outlineColor.linear);
        outline.SetFloat(_outline, outlineScale);
        outline.SetFloat(_outlineIntensity, outlineIntensity);
        Draw(ctx, shaderTagId, RenderQueueRange.opaque, cutinsettings.layerOutline.value, aroundFigures, outline);
    }

    static void Draw(
        PassRenderContext ctx,
        ShaderTagId[] tags,
        RenderQueueRange queues,
        int layers,
        in RenderStateBlock state = default,
        Material? instead = null
    )
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        bool isOpaque = queues == RenderQueueRange.opaque;
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(
            tags,
            frame,
            isOpaque ? SortingCriteria.CommonOpaque : SortingCriteria.CommonTransparent
        );
        drawing.overrideMaterial = instead;
        ctx.context.DrawSceneRenderers(frame.cullResult, drawing, new(queues) { layerMask = layers }, state);
    }
}

/// <summary>The materials of cut-ins and the layers of the characters.</summary>
[ScriptApi]
[Stored]
public sealed class CutinSettings
{
    /// <summary>Draws "_fadeColor" over the entire frame.</summary>
    public Material? material;

    /// <summary>Draws an enlarged character in a single color.</summary>
    public Material? outlineMaterialOpaque;

    /// <summary>The layers of the characters with an outline.</summary>
    public LayerMask layerOutline;

    /// <summary>The layers of the characters without an outline.</summary>
    public LayerMask layerMask;
    public Color fadeColor = new(0f, 0f, 0f, 0.5f);
}
