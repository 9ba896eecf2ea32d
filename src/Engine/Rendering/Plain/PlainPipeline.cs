/*
 * Draws cameras one after another in order of depth. For each it culls, hands over the lights,
 * draws the shadow map, sets the camera's properties, and then draws the scene either straight
 * over the target or into a temporary picture that is blitted there. The index of the main light,
 * found by PlainLights, goes on to the shadows and to the drawing settings. One command buffer
 * serves all cameras and is lent to the context as its PassBuffer while a camera is drawn.
 */
namespace Engine.Rendering;

/// <summary>
/// What draws while no pipeline is set: sun shadows, lit objects, the sky, transparent objects, and a finish that brings
/// the picture into the range of the screen. It has no settings and wants no configuration.
/// </summary>
sealed class PlainPipeline : PipelineBase
{
    static readonly ShaderTagId[] opaquePasses = [new("UniversalForwardOnly"), new("SRPDefaultUnlit"), new("UniversalForward")];
    /// <summary>
    /// Must stay below opaquePasses: static fields are initialised in the order they are written,
    /// and this one spreads the other.
    /// </summary>
    static readonly ShaderTagId[] transparentPasses = [.. opaquePasses, new("UniversalForwardTransparentRWDepth")];
    static readonly Comparison<Camera> byDepth = static (a, b) => a.depth.CompareTo(b.depth);
    static readonly int clock = Shader.PropertyToID("_Time");
    static readonly int sceneDepth = Shader.PropertyToID("_CameraDepthTexture");

    readonly PlainLights lights = new();
    readonly PlainShadows shadows = new();
    readonly CommandBuffer commands = new() { name = "Plain pipeline" };
    Material? finish;

    public override void Render(RenderContext context, List<Camera> cameras)
    {
        // Sorts the caller's own list in place. The sort is not stable, so cameras of equal depth
        // have no fixed order.
        cameras.Sort(byDepth);
        float seconds = (float)Time.timeSinceSceneLoad;
        // After 10 seconds the vector is (0.5, 10, 20, 30).
        Shader.SetGlobalVector(clock, new Vector4(0.05f, 1f, 2f, 3f) * seconds);
        foreach (Camera camera in cameras)
            Render(context, camera);
    }

    /// <summary>
    /// The copy keeps the caller's array in its order, since the list overload sorts what it is
    /// given.
    /// </summary>
    public override void Render(RenderContext context, Camera[] cameras) => Render(context, cameras.ToList());

    protected override void Dispose(bool disposing) => shadows.Release();

    void Render(RenderContext context, Camera camera)
    {
        // Leaves before any state is touched, so a camera that cannot be culled needs no clean-up.
        if (!camera.TryGetCullingParameters(out CullingParameters parameters))
            return;
        // Has to be set before Cull, which reads the parameters.
        parameters.shadowDistance = PlainShadows.ShadowDistance(camera);
        CullingResults culled = context.Cull(ref parameters);
        // Lent until the end of this method, so that DrawSkyBox, which flushes the PassBuffer
        // first, keeps the sky behind the commands recorded before it.
        context.PassBuffer = commands;
        int mainLight = lights.Set(commands, culled);
        shadows.Draw(context, commands, culled, mainLight);
        // Decides what CameraTarget means for both branches below, and sets the camera's view and
        // projection after the shadow pass has used the light's.
        context.SetupCameraProperties(camera);

        // Cameras that keep what others have drawn, such as the UI's, add to the finished picture.
        bool adds = camera.clearFlags is CameraClearFlags.Depth or CameraClearFlags.Nothing;
        if (adds)
            DrawOver(context, culled, camera, mainLight);
        else
            DrawPicture(context, culled, camera, mainLight);
        // The buffer is flushed before it is emptied for the next camera; DrawOver relies on this
        // flush, as it has none of its own at its end.
        context.FlushPassBuffer();
        commands.Clear();
        context.PassBuffer = null;
    }

    void DrawOver(RenderContext context, CullingResults culled, Camera camera, int mainLight)
    {
        commands.SetRenderTarget(RenderTargetId.CameraTarget);
        // With Depth, earlier pictures cannot hide the new objects; with Nothing, the old depth
        // still does.
        if (camera.clearFlags == CameraClearFlags.Depth)
            commands.ClearTargets(depth: true, color: false, default);
        DrawScene(context, culled, camera, mainLight);
    }

    void DrawPicture(RenderContext context, CullingResults culled, Camera camera, int mainLight)
    {
        // Half floats keep colours above 1, which the finish then brings into range.
        var size = new RenderTextureDescription(camera.pixelWidth, camera.pixelHeight, GraphicsFormat.R16G16B16A16_SFloat, 0);
        RenderTexture picture = RenderTexture.GetTemporary(size);
        RenderTexture depth = RenderTexture.GetTemporary(
            size with
            {
                graphicsFormat = GraphicsFormat.None,
                depthBufferBits = 32,
            }
        );
        commands.SetRenderTarget(picture, depth);
        commands.ClearTargets(depth: true, color: true, camera.backgroundColor.linear);
        DrawScene(context, culled, camera, mainLight);

        commands.SetGlobalTexture(sceneDepth, depth);
        // What things reflect is finished together with them.
        if (camera.cameraType == CameraType.Reflection)
            commands.Blit(picture, RenderTargetId.CameraTarget);
        else
            commands.Blit(picture, RenderTargetId.CameraTarget, Finish);
        // The recorded commands still name both textures, so they must run before the textures go
        // back for others to reuse.
        context.FlushPassBuffer();
        RenderTexture.ReleaseTemporary(picture);
        RenderTexture.ReleaseTemporary(depth);
    }

    /// <summary>
    /// Made at first use and kept, so a missing shader throws only when a picture is first finished
    /// with it, not when the pipeline is made.
    /// </summary>
    Material Finish =>
        finish ??= new(
            Shader.Find("Plain/Finish") ?? throw new InvalidOperationException("the shader \"Plain/Finish\" is missing")
        );

    static void DrawScene(RenderContext context, CullingResults culled, Camera camera, int mainLight)
    {
        Draw(context, culled, camera, mainLight, RenderQueueRange.opaque, SortingCriteria.CommonOpaque, opaquePasses);
        // The sky comes after opaque objects, to fill only what they leave open, and before
        // transparent ones, which blend over it.
        if (camera.clearFlags == CameraClearFlags.Skybox)
            context.DrawSkyBox(camera);
        Draw(
            context,
            culled,
            camera,
            mainLight,
            RenderQueueRange.transparent,
            SortingCriteria.CommonTransparent,
            transparentPasses
        );
    }

    static void Draw(
        RenderContext context,
        CullingResults culled,
        Camera camera,
        int mainLight,
        RenderQueueRange queues,
        SortingCriteria criteria,
        ShaderTagId[] passes
    )
    {
        // The constructor takes the first pass name, so the loop starts at 1; passes must not be
        // empty.
        var drawing = new DrawingSettings(passes[0], new(camera, criteria)) { mainLightIndex = mainLight };
        for (int i = 1; i < passes.Length; i++)
            drawing.SetShaderPassName(i, passes[i]);
        context.DrawSceneRenderers(culled, drawing, new FilteringSettings(queues));
    }
}
