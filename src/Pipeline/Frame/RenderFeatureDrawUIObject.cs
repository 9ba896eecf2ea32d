using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws what the UI's camera sees over the finished picture of the main camera. Some layers of it can be drawn earlier, so that a blur
/// of the screen takes them along. That camera is on the object "UICamera", which has this tag as well, and is rendered here alone.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureDrawUIObject : INBRPRenderFeature
{
    public const string passName = "DrawUIObject";
    public const string passNameBeforeBlur = "DrawUIObjectBeforeBlur";
    public const string depthRTName = "DrawUIObjectDepth";

    const string PassNameOfOthers = "CamerasOverBackground";
    const string CameraName = "UICamera";
    const string DepthBeforeBlur = "DrawUIObjectBeforeBlurDepth";

    static readonly ShaderTagId[] passes =
    [
        NBRPShaderTags._ShaderTagUniversalForwardOnly,
        NBRPShaderTags._ShaderTagSRPDefaultUnlit,
        NBRPShaderTags._ShaderTagUniversalForward,
    ];

    readonly SetUpFunc<DummyData> setUpBeforeBlur;
    readonly RenderFunc<DummyData> renderBeforeBlur;
    readonly RenderFunc<DummyData> render;
    readonly RenderFunc<DummyData> renderOthers;
    int searchedCameras = -1;

    /// <summary>The camera that was found last.</summary>
    [NotStored]
    public Camera? m_UICamera;

    /// <summary>The layers that a blur takes along.</summary>
    public LayerMask m_layerMaskForBlur;

    /// <summary>Draws "_SourceTex", the stored background of a camera that stands still.</summary>
    public Material? m_BlitMaterial;

    /// <summary>The picture that the layers for the blur were drawn into.</summary>
    public ResourceProxy? output { get; private set; }

    /// <summary>Draws the layers for the blur before it.</summary>
    public bool m_UseBlurUI;

    /// <summary>That happens in this frame.</summary>
    [NotStored]
    public bool m_HasBlurUI;

    /// <summary>A radial blur follows in this frame, as its feature says when it adds its pass.</summary>
    [NotStored]
    public bool m_HasRadial;

    public RenderFeatureDrawUIObject()
    {
        setUpBeforeBlur = SetUpBeforeBlur;
        renderBeforeBlur = RenderBeforeBlur;
        render = Render;
        renderOthers = RenderOthers;
    }

    /// <summary>The camera of the UI, switched on or not; null while there is none.</summary>
    public Camera? uiCamera
    {
        get
        {
            // The same one that canvases place themselves before: a scene may have brought its own and put the other one aside.
            if (SceneObject.FindWithTag(CameraName)?.GetComponent<Camera>() is { } active)
                return m_UICamera = active;
            if (m_UICamera.Exists())
                return m_UICamera;
            m_UICamera = null;
            // Names are searched for in the whole scene: only when a camera has come or gone.
            if (searchedCameras != Camera.allCamerasCount)
            {
                m_UICamera = SceneObject.Find(CameraName)?.GetComponent<Camera>();
                searchedCameras = m_UICamera is null ? Camera.allCamerasCount : -1;
            }
            return m_UICamera;
        }
    }

    public override bool IsActive(NBRPRenderGraph graph)
    {
        Camera camera = graph.FrameData.cameraData.camera;
        return base.IsActive(graph)
            && camera.cameraType != CameraType.SceneView
            && camera.sceneObject.CompareTag("MainCamera")
            && uiCamera is not null;
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (HasCamerasOverBackground(graph))
            graph.AddRenderPass(PassNameOfOthers, InjectPoint.RenderDrawUIObject, SetUpOthers, renderOthers);
        graph.AddRenderPass(passName, InjectPoint.RenderDrawUIObject, SetUp, render);
        // A stored background has those layers in it, or has not.
        graph.FrameData.addtionalCameraData.hasStaticBackground &= m_HasBlurUI == m_UseBlurUI;
        m_HasBlurUI = m_UseBlurUI;
        if (m_HasBlurUI)
            graph.AddRenderPass(passNameBeforeBlur, (int)DInjectPoint.RenderUIBlur, setUpBeforeBlur, renderBeforeBlur);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        if (ctx.graph.StoredBackground is { } background)
            ctx.pass.InputTexture(background, InputIDConst.SourceTexture);
        if (IsConvertedLater(ctx.graph))
            DrawOnPicture(ctx, depthRTName);
        else
            DrawOnTarget(ctx);
        ctx.pass.StaticBackgroundMode_use = true;
    }

    void SetUpBeforeBlur(PassSetUpContext ctx, ref DummyData data)
    {
        bool isOnItsWay = !ctx.graph.IsBackBufferWritten;
        if (
            isOnItsWay
            || IsConvertedLater(ctx.graph)
            || ctx.graph.HasRenderPass(RenderPassNameConst.DualKawaseBlur)
            || m_HasRadial
        )
            output = DrawOnPicture(ctx, DepthBeforeBlur);
        else
            DrawOnTarget(ctx);
    }

    /// <summary>Masks need a stencil. The camera's target has one of its own.</summary>
    static ResourceProxy DrawOnPicture(PassSetUpContext ctx, string depthName)
    {
        ResourceProxy depth = ctx.graph.CreateTexture(depthName, ctx.graph.GetDepthDescription(1f, DepthBits.Depth24));
        ctx.pass.OutputTexture(depth, NBRPTextureUsage.DepthBuffer);
        return ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
    }

    static void DrawOnTarget(PassSetUpContext ctx) =>
        ctx.pass.OutputTextureAsColor(RTNameConst.BackBuffer, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        if (!HasCamerasOverBackground(ctx.graph))
            DrawBackground(ctx);
        DrawUI(ctx, m_HasBlurUI ? ~m_layerMaskForBlur.value : LayerMask.All);
    }

    static void SetUpOthers(PassSetUpContext ctx, ref DummyData data)
    {
        DrawOnTarget(ctx);
        ctx.pass.StaticBackgroundMode_use = true;
    }

    void RenderOthers(PassRenderContext ctx, ref DummyData data)
    {
        if (!DrawBackground(ctx))
            return;
        ctx.Execute();
        AddedCameras.DrawOnTarget(ctx);
    }

    /// <summary>Draws the stored background of a camera that stands still, in frames that show it.</summary>
    bool DrawBackground(PassRenderContext ctx)
    {
        if (ctx.graph.StoredBackground is not { } background || !m_BlitMaterial.Exists())
            return false;
        ctx.SetGlobalTexture(background, InputIDConst.SourceTexture);
        ctx.cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        ctx.cmd.DrawMesh(NBRPDrawUtils.FullscreenTriangle, Matrix4x4.identity, m_BlitMaterial, 0, 0);
        return true;
    }

    /// <summary>Other cameras draw between the stored background and the UI.</summary>
    static bool HasCamerasOverBackground(NBRPRenderGraph graph) =>
        graph.FrameData is { addtionalCameraData.useStaticBackground: true, picture.HasOthers: true };

    void RenderBeforeBlur(PassRenderContext ctx, ref DummyData data)
    {
        m_HasRadial = false;
        DrawUI(ctx, m_layerMaskForBlur);
    }

    void DrawUI(PassRenderContext ctx, LayerMask layers)
    {
        if (uiCamera is not { isActiveAndEnabled: true } camera)
            return;
        if (camera.GetComponent<NimbraAdditionalCameraData>() is { } own)
            camera.cullingMask = own.cullingLayerMask;
        if (!camera.TryGetCullingParameters(out CullingParameters parameters))
            return;
        parameters.cullingOptions = CullingOptions.None;
        CullingResults seen = ctx.context.Cull(ref parameters);
        ctx.cmd.SetViewProjection(camera.worldToCameraMatrix, camera.projectionMatrix);
        ctx.context.DrawSceneRenderers(
            seen,
            NBRPRenderUtils.CreateDrawingUISettings(passes, camera, SortingCriteria.CommonTransparent),
            NBRPRenderUtils.TransparentFilterSetting with
            {
                layerMask = layers,
            }
        );
        // The passes that follow are the main camera's.
        CameraData main = ctx.graph.FrameData.cameraData;
        ctx.cmd.SetViewProjection(main.ViewMatrix, main.ProjectionMatrix);
        ctx.Execute();
    }

    /// <summary>The picture gets the colours of the display behind the UI, which is drawn into it until then.</summary>
    static bool IsConvertedLater(NBRPRenderGraph graph) => graph.HasActiveRenderFeature<RenderFeatureSrgbConvertBlit>();
}
