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
    const int CharacterBit = 1;

    static readonly int fadeColorID = Shader.PropertyToID("_fadeColor");
    static readonly int outlineColorID = Shader.PropertyToID("_OutlineColor");
    static readonly int outlineID = Shader.PropertyToID("_Outline");
    static readonly int outlineIntensityID = Shader.PropertyToID("_Intensity");

    static readonly ShaderTagId[] shaderTagId =
    [
        new("UniversalForward"),
        new("LightweightForward"),
        new("SRPDefaultUnlit"),
        new("UniversalForwardOnly"),
    ];
    static readonly ShaderTagId[] shaderTagIdWithClip = [.. shaderTagId, new("OutLine")];

    static readonly RenderStateBlock characterMark = new()
    {
        mask = RenderStateMask.Stencil,
        stencilState = new(readMask: 0, writeMask: CharacterBit, pass: StencilOp.Replace),
        stencilReference = CharacterBit,
    };
    static readonly RenderStateBlock outsideCharacters = new()
    {
        mask = RenderStateMask.Stencil,
        stencilState = new(readMask: CharacterBit, writeMask: 0, compare: CompareFunction.NotEqual),
        stencilReference = CharacterBit,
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

    int CharacterLayers => cutinsettings.layerMask.value | cutinsettings.layerOutline.value;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && CutinAsset.enable
        && (IsAnyVisible(graph, CharacterLayers) || HasVeil(graph) && (CutinAsset.VeilAlpha > 0f || fadeAlpha > 0f));

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(passName, (int)DInjectPoint.RenderCutinEffect, SetUp, render);

    /// <summary>
    /// Returns whether this camera draws the veil. It is drawn once per frame of the window, no matter how many cameras draw to
    /// it. Cameras with a target texture, for example for portraits, have no veil.
    /// </summary>
    static bool HasVeil(NBRPRenderGraph graph) =>
        graph.FrameData.cameraData is { drawsOverOthers: false, camera.IsForWindow: true };

    static bool IsAnyVisible(NBRPRenderGraph graph, int layers) => (graph.FrameData.visibleLayerMasks & (uint)layers) != 0;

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
            veil.SetVector(fadeColorID, new(color.r, color.g, color.b, alpha));
            NBRPDrawUtils.DrawFullScreen(ctx, veil);
        }
        if (!IsAnyVisible(ctx.graph, CharacterLayers))
            return;
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.InFog);
        if (isAlphaClip)
        {
            ctx.cmd.SetGlobalColor(outlineColorID, outlineColor.linear);
            ctx.cmd.SetGlobalFloat(outlineID, outlineScale);
            ctx.cmd.SetGlobalFloat(outlineIntensityID, outlineIntensity);
            DrawCharacters(ctx, shaderTagIdWithClip, RenderQueueRange.opaque, CharacterLayers);
        }
        else
            DrawCharacters(ctx, shaderTagId, RenderQueueRange.opaque, CharacterLayers, characterMark);
        DrawCharacters(ctx, shaderTagId, RenderQueueRange.transparent, CharacterLayers);
        if (!isAlphaClip && IsAnyVisible(ctx.graph, cutinsettings.layerOutline.value))
            DrawOutlines(ctx);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.InFog);
    }

    void DrawOutlines(PassRenderContext ctx)
    {
        if (cutinsettings.outlineMaterialOpaque is not { } outline)
            return;
        outline.SetVector(outlineColorID, outlineColor.linear);
        outline.SetFloat(outlineID, outlineScale);
        outline.SetFloat(outlineIntensityID, outlineIntensity);
        DrawCharacters(ctx, shaderTagId, RenderQueueRange.opaque, cutinsettings.layerOutline.value, outsideCharacters, outline);
    }

    static void DrawCharacters(
        PassRenderContext ctx,
        ShaderTagId[] tags,
        RenderQueueRange queues,
        int layers,
        in RenderStateBlock state = default,
        Material? overrideMaterial = null
    )
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        bool isOpaque = queues == RenderQueueRange.opaque;
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(
            tags,
            frame,
            isOpaque ? SortingCriteria.CommonOpaque : SortingCriteria.CommonTransparent
        );
        drawing.overrideMaterial = overrideMaterial;
        ctx.context.DrawSceneRenderers(frame.cullResult, drawing, new(queues) { layerMask = layers }, state);
    }
}

/// <summary>The materials of cut-ins and the layers of the characters.</summary>
[ScriptApi]
[Stored]
public sealed class CutinSettings
{
    /// <summary>The material that draws the color "_fadeColor" over the entire frame.</summary>
    public Material? material;

    /// <summary>The material that draws an enlarged character in a single color.</summary>
    public Material? outlineMaterialOpaque;

    /// <summary>The layers of the characters with an outline.</summary>
    public LayerMask layerOutline;

    /// <summary>
    /// The layers of the characters without an outline. If <see cref="CutinAsset.isAlphaClip"/> is true, these characters are
    /// also drawn with the outline pass of their shaders.
    /// </summary>
    public LayerMask layerMask;
    public Color fadeColor = new(0f, 0f, 0f, 0.5f);
}
