/*
 * Readies what the later passes of a camera rely on, and adds the pass for cameras that share its
 * frame. Set-up describes the target, creates or imports the color and depth buffers, stores them
 * on the graph and then lets the active features prepare. Rendering then writes the global shader
 * state. SharedFrameCameras calls SetShaderParameters again after the other cameras have rendered,
 * because they leave their own state behind.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Prepares each frame: creates the color and depth textures of the camera, and sets the shader parameters of the camera, the
/// time and the lights. Every configuration that renders a scene needs this feature.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureRenderPrepare : INBRPRenderFeature
{
    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass<DummyData>(RenderPassNameConst.PrepareRenderDataPass, InjectPoint.RenderPrepare, SetUp, Render);
        SharedFrameCameras.AddRenderPass(graph);
    }

    /// <summary>Returns the color format of the camera's frame.</summary>
    public static GraphicsFormat MakeRenderTextureGraphicsFormat(NBRPRenderGraph graph, Camera camera) =>
        NBRPRenderUtils.MakeRenderTextureGraphicsFormat(graph.Config, camera, graph.FrameData.sharedFrame.HasPostEffects);

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        // The pass also writes global shader state, which is no texture that a later pass could
        // ask for, so it has to run even if its outputs seem unused.
        ctx.pass.AvoidCull = true;
        CameraData camera = ctx.graph.FrameData.cameraData;
        // Comes first because CreateDepthBuffer reads the sample count from targetDesc.
        camera.targetDesc = DescribeTarget(ctx.graph, camera);
        ctx.graph.ColorBuffer = camera.drawsOverOthers ? ImportColorBuffer(ctx, camera) : CreateColorBuffer(ctx);
        ctx.graph.DepthBuffer = CreateDepthBuffer(ctx, camera);
        ctx.pass.OutputTexture(ctx.graph.ColorBuffer);
        ctx.pass.OutputTexture(ctx.graph.DepthBuffer);
        // Runs after both buffers are stored on the graph, so PrepareFrame can already use them.
        foreach (INBRPRenderFeature feature in ctx.graph.ActiveRenderFeatures)
            feature.PrepareFrame(ctx);
    }

    static void Render(PassRenderContext ctx, ref DummyData data) => SetShaderParameters(ctx);

    /// <summary>Sets the global shader parameters for this camera.</summary>
    internal static void SetShaderParameters(PassRenderContext ctx)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        ctx.context.SetupCameraProperties(frame.cameraData.camera, withView: false);
        NBRPRenderUtils.SetPerCameraShaderVariables(ctx.cmd, frame.cameraData);
        NBRPRenderUtils.SetCameraMatrices(ctx.cmd, frame.cameraData, setInverseMatrices: true);
        NBRPRenderUtils.SetGlobalShaderQualityKeywords(ctx.cmd, frame.cameraData);
        NBRPRenderUtils.ClearRenderState(ctx.cmd);
        TerrainTileParameters.SetShaderParameters(ctx.cmd, ctx.graph);
        NBRPRenderUtils.SetShaderTimeValues(ctx.cmd, (float)Time.time, Time.deltaTime, Time.smoothDeltaTime);
        MixedLightingSetup mixedLighting = NBRPRenderUtils.SetUpBakingStatus(ctx.cmd, frame);
        if (ctx.graph.IsDefer())
        {
            if (mixedLighting == MixedLightingSetup.ShadowMask)
                ctx.graph.Log.Error("NBRP Not Support ShadowMask Baking Currently!!!");
            NBRPRenderUtils.SetDeferCameraProperty(ctx.cmd, frame.cameraData);
        }
        NBRPLightUtils.SetupShaderLightConstants(ctx, frame);
        if (frame.lightData.supportsLightCookie)
            frame.lightCookieManager!.Setup(ctx.cmd, frame.lightData);
        bool isFlipped = CameraData.IsCameraProjectionMatrixFlipped();
        ctx.cmd.SetGlobalVector(ShaderPropertyID.scaleBiasRt, isFlipped ? new(-1f, 1f, -1f, 1f) : new(1f, 0f, 1f, 1f));
        // Global keywords keep their value, so each is written when off as well as when on.
        // Otherwise a camera would inherit the setting of the one rendered before it.
        ctx.cmd.SetKeyword(NBRPShaderKeywords.ReflectionProbeBlending, frame.lightData.reflectionProbeBlending);
        ctx.cmd.SetKeyword(NBRPShaderKeywords.ReflectionProbeBoxProjection, frame.lightData.reflectionProbeBoxProjection);
        ctx.cmd.SetKeyword(NBRPShaderKeywords.LightLayers, frame.lightData.supportsLightLayers);
    }

    /// <summary>
    /// The color format follows the texture that is drawn to: the open shared frame first, then the
    /// target texture or screen that the camera draws over, and otherwise a format computed from
    /// the configuration. The sample count is taken from a target texture only if the camera draws
    /// straight over it: a target with 4 samples gives 4, but 1 while a shared frame is open.
    /// </summary>
    static TextureDesc DescribeTarget(NBRPRenderGraph graph, CameraData camera) =>
        new((int)camera.pixelWidth, (int)camera.pixelHeight)
        {
            depthBufferBits = graph.Config.DepthFormat,
            colorFormat =
                graph.FrameData.sharedFrame is { IsOpen: true, Desc: var sharedDesc } ? sharedDesc.colorFormat
                : camera.drawsOverOthers ? (camera.targetTexture ?? Device.Screen).graphicsFormat
                : MakeRenderTextureGraphicsFormat(graph, camera.camera),
            useDynamicScale = camera.camera.allowDynamicResolution,
            // All attachments that are bound together must have the same sample count.
            msaaSamples =
                camera is { drawsOverOthers: true, targetTexture: { } target } && !graph.FrameData.sharedFrame.IsOpen
                    ? target.description.msaaSamples
                    : 1,
        };

    static ResourceProxy CreateColorBuffer(PassSetUpContext ctx) =>
        ctx.graph.CreateTexture(RTNameConst.ColorBuffer, ctx.graph.GetDescription(), canAsPred: true);

    /// <summary>Uses the output of other cameras as the color buffer, without clearing it.</summary>
    static ResourceProxy ImportColorBuffer(PassSetUpContext ctx, CameraData camera)
    {
        // The order matches the choice of color format in DescribeTarget, so that targetDesc
        // describes the texture imported here. Change both together.
        RenderTargetId target =
            ctx.graph.FrameData.sharedFrame is { IsOpen: true, Color: var sharedColor } ? sharedColor
            : camera.targetTexture is { } texture ? texture
            : RenderTargetId.CameraTarget;
        ResourceProxy colorBuffer = ImportTexture(ctx, RTNameConst.ColorBuffer, target);
        ctx.graph.PredManager.Register(colorBuffer);
        return colorBuffer;
    }

    /// <summary>
    /// Returns the depth buffer. A camera that clears nothing uses the depth buffer of the other cameras, so that their objects
    /// can occlude its own.
    /// </summary>
    static ResourceProxy CreateDepthBuffer(PassSetUpContext ctx, CameraData camera)
    {
        // A camera that clears anything gets its own depth texture even in a shared frame, so it
        // leaves the depth of the others intact.
        if (
            camera.camera.clearFlags == CameraClearFlags.Nothing
            && ctx.graph.FrameData.sharedFrame is { IsOpen: true, Depth: var sharedDepth }
        )
            return ImportTexture(ctx, RTNameConst.DepthBuffer, sharedDepth);
        // The color buffer can be an imported texture with, say, 4 samples, so the count comes
        // from targetDesc and not from the graph's depth description.
        TextureDesc depth = ctx.graph.GetDepthDescription() with { msaaSamples = camera.targetDesc.msaaSamples };
        return ctx.graph.CreateTexture(RTNameConst.DepthBuffer, depth);
    }

    static ResourceProxy ImportTexture(PassSetUpContext ctx, string name, RenderTargetId texture)
    {
        ResourceProxy handle = ctx.graph.ImportRendertarget(name, texture);
        // The texture can already hold the output of other cameras, so it is marked as attached
        // before.
        handle.WasAttached = true;
        return handle;
    }
}
