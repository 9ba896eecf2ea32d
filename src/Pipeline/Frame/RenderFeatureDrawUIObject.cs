using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the objects of the UI camera over the finished frame of the main camera. Some layers can be drawn earlier, so that
/// full-screen blurs include them. The UI camera is on the object "UICamera", which must also have this tag. The pipeline does
/// not render it in any other way.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureDrawUIObject : INBRPRenderFeature
{
    public const string passName = "DrawUIObject";
    public const string passNameBeforeBlur = "DrawUIObjectBeforeBlur";
    public const string depthRTName = "DrawUIObjectDepth";

    const string OtherCamerasPassName = "CamerasOverBackground";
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
    readonly RenderFunc<DummyData> renderOtherCameras;
    int searchedCameraCount = -1;

    /// <summary>The UI camera that was found last.</summary>
    [NotStored]
    public Camera? m_UICamera;

    /// <summary>The layers that are drawn before full-screen blurs.</summary>
    public LayerMask m_layerMaskForBlur;

    /// <summary>The material that draws "_SourceTex", the stored background of a static camera.</summary>
    public Material? m_BlitMaterial;

    /// <summary>
    /// Gets the texture to which <see cref="m_layerMaskForBlur"/> was last drawn. Null if these layers have only been drawn
    /// directly to the camera's target.
    /// </summary>
    public ResourceProxy? output { get; private set; }

    /// <summary>Whether <see cref="m_layerMaskForBlur"/> is drawn before full-screen blurs.</summary>
    public bool m_UseBlurUI;

    /// <summary>Whether UI layers are drawn before the blurs in this frame.</summary>
    [NotStored]
    public bool m_HasBlurUI;

    /// <summary>
    /// Whether this frame has a radial blur. The feature of the radial blur sets this value when it adds its pass.
    /// </summary>
    [NotStored]
    public bool m_HasRadial;

    public RenderFeatureDrawUIObject()
    {
        setUpBeforeBlur = SetUpBeforeBlur;
        renderBeforeBlur = RenderBeforeBlur;
        render = Render;
        renderOtherCameras = RenderOtherCameras;
    }

    /// <summary>Gets the UI camera, even if it is disabled. Null if there is none.</summary>
    public Camera? uiCamera
    {
        get
        {
            // Prefer an active camera, as canvases do: a scene can contain its own UI camera and disable the other one.
            if (SceneObject.FindWithTag(CameraName)?.GetComponent<Camera>() is { } activeCamera)
                return m_UICamera = activeCamera;
            if (m_UICamera.Exists())
                return m_UICamera;
            m_UICamera = null;
            // Searching the whole scene by name is slow, so only do it after the number of cameras has changed.
            if (searchedCameraCount != Camera.allCamerasCount)
            {
                m_UICamera = SceneObject.Find(CameraName)?.GetComponent<Camera>();
                searchedCameraCount = m_UICamera is null ? Camera.allCamerasCount : -1;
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
            graph.AddRenderPass(OtherCamerasPassName, InjectPoint.RenderDrawUIObject, SetUpOtherCameras, renderOtherCameras);
        graph.AddRenderPass(passName, InjectPoint.RenderDrawUIObject, SetUp, render);
        // A stored background is only valid if it was drawn with the same setting.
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
            OutputToFrame(ctx, depthRTName);
        else
            OutputToBackBuffer(ctx);
        ctx.pass.StaticBackgroundMode_use = true;
    }

    void SetUpBeforeBlur(PassSetUpContext ctx, ref DummyData data)
    {
        bool isFrameUnfinished = !ctx.graph.IsBackBufferWritten;
        if (
            isFrameUnfinished
            || IsConvertedLater(ctx.graph)
            || ctx.graph.HasRenderPass(RenderPassNameConst.DualKawaseBlur)
            || m_HasRadial
        )
            output = OutputToFrame(ctx, DepthBeforeBlur);
        else
            OutputToBackBuffer(ctx);
    }

    /// <summary>
    /// Declares the current frame as the output of a pass, with a separate depth buffer, because UI masks need a stencil
    /// buffer.
    /// </summary>
    static ResourceProxy OutputToFrame(PassSetUpContext ctx, string depthName)
    {
        ResourceProxy depth = ctx.graph.CreateTexture(depthName, ctx.graph.GetDepthDescription(1f, DepthBits.Depth24));
        ctx.pass.OutputTexture(depth, NBRPTextureUsage.DepthBuffer);
        return ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
    }

    static void OutputToBackBuffer(PassSetUpContext ctx) =>
        ctx.pass.OutputTextureAsColor(RTNameConst.BackBuffer, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        if (!HasCamerasOverBackground(ctx.graph))
            DrawBackground(ctx);
        DrawUI(ctx, m_HasBlurUI ? ~m_layerMaskForBlur.value : LayerMask.All);
    }

    static void SetUpOtherCameras(PassSetUpContext ctx, ref DummyData data)
    {
        OutputToBackBuffer(ctx);
        ctx.pass.StaticBackgroundMode_use = true;
    }

    void RenderOtherCameras(PassRenderContext ctx, ref DummyData data)
    {
        if (!DrawBackground(ctx))
            return;
        ctx.Execute();
        SharedFrameCameras.RenderOverBackground(ctx);
    }

    /// <summary>Draws the stored background of a static camera. Returns false if this frame does not display it.</summary>
    bool DrawBackground(PassRenderContext ctx)
    {
        if (ctx.graph.StoredBackground is not { } background || !m_BlitMaterial.Exists())
            return false;
        ctx.SetGlobalTexture(background, InputIDConst.SourceTexture);
        ctx.cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        ctx.cmd.DrawMesh(NBRPDrawUtils.FullscreenTriangle, Matrix4x4.identity, m_BlitMaterial, 0, 0);
        return true;
    }

    /// <summary>Returns whether other cameras draw between the stored background and the UI.</summary>
    static bool HasCamerasOverBackground(NBRPRenderGraph graph) =>
        graph.FrameData is { addtionalCameraData.useStaticBackground: true, sharedFrame.HasOtherCameras: true };

    void RenderBeforeBlur(PassRenderContext ctx, ref DummyData data)
    {
        m_HasRadial = false;
        DrawUI(ctx, m_layerMaskForBlur);
    }

    void DrawUI(PassRenderContext ctx, LayerMask layers)
    {
        if (uiCamera is not { isActiveAndEnabled: true } camera)
            return;
        if (camera.GetComponent<NimbraAdditionalCameraData>() is { } additionalData)
            camera.cullingMask = additionalData.cullingLayerMask;
        if (!camera.TryGetCullingParameters(out CullingParameters parameters))
            return;
        parameters.cullingOptions = CullingOptions.None;
        CullingResults cullingResults = ctx.context.Cull(ref parameters);
        ctx.cmd.SetViewProjection(camera.worldToCameraMatrix, camera.projectionMatrix);
        ctx.context.DrawSceneRenderers(
            cullingResults,
            NBRPRenderUtils.CreateDrawingUISettings(passes, camera, SortingCriteria.CommonTransparent),
            NBRPRenderUtils.TransparentFilterSetting with
            {
                layerMask = layers,
            }
        );
        // Restore the view of the main camera for the following passes.
        CameraData mainCamera = ctx.graph.FrameData.cameraData;
        ctx.cmd.SetViewProjection(mainCamera.ViewMatrix, mainCamera.ProjectionMatrix);
        ctx.Execute();
    }

    /// <summary>
    /// Returns whether colors are converted for the display after the UI has been drawn. The UI must then be drawn into the frame
    /// before the conversion.
    /// </summary>
    static bool IsConvertedLater(NBRPRenderGraph graph) => graph.HasActiveRenderFeature<RenderFeatureSrgbConvertBlit>();
}
