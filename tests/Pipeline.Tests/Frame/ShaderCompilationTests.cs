/*
 * Enables Device.CompilesInBackground after one complete frame and then checks what the screen
 * shows while shaders are still being compiled. A typical test renders one frame, asserts that the
 * previous image is kept, and passes RenderFrame to Waiting.Until to repeat it until the new image
 * appears. ShowSquare and ShowBox provide objects, while UsePipelineWith installs a pipeline with
 * ColorEffect features that paint over the image. CenterColor reads the screen without rendering,
 * so its value belongs to the last frame.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using Tests;

namespace PipelineTests.Frame;

/// <summary>
/// Tests that frames do not wait for the driver to compile shaders. Objects and effects appear when their shaders are ready.
/// </summary>
public class ShaderCompilationTests : PipelineTest
{
    /// <summary>
    /// The tests replace this text in the source from TestShaders. It must match exactly, since
    /// Replace silently returns the source unchanged when nothing is found.
    /// </summary>
    const string FragmentCode = "void main() { color = texture(_BaseMap, uv) * _BaseColor; }";

    readonly Camera camera;

    public ShaderCompilationTests()
    {
        camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        // The first frame of a scene is rendered completely, so render it before the mode is enabled.
        RenderFrame();
        Device.CompilesInBackground = true;
    }

    public override void Dispose()
    {
        // The setting is static, so it is turned off here to keep it from affecting other tests.
        Device.CompilesInBackground = false;
        base.Dispose();
        Device.End();
    }

    [Fact]
    public void ObjectKeepsOldVariantUntilNewOneIsReady()
    {
        Material material = CreateMaterial(
            TestShaders
                .WithDirectives("@tag LightMode UniversalForward\n@keywords GREEN")
                .Replace(
                    FragmentCode,
                    "#ifdef GREEN\nvoid main() { color = vec4(0, 1, 0, 1); }\n#else\nvoid main() { color = vec4(1, 0, 0, 1); }\n#endif"
                )
        );
        ShowSquare(material);
        RenderFrame();
        // An object without an earlier variant has nothing to fall back on, so the background
        // shows in the first frame.
        Assert.Equal(Color.black, CenterColor());
        Waiting.Until(() => CenterColor().r > 0.5f, RenderFrame);

        // Enabling the keyword requests the green variant, which is not compiled yet. The red
        // variant must be drawn in the meantime, so the square does not vanish.
        material.EnableKeyword("GREEN");
        RenderFrame();
        Assert.True(CenterColor().r > 0.5f);
        Waiting.Until(() => CenterColor().g > 0.5f, RenderFrame);
        Assert.True(CenterColor().r < 0.1f);
    }

    [Fact]
    public void ObjectKeepsOldMaterialUntilNewOneIsReady()
    {
        MeshRenderer square = ShowSquare(CreateMaterial(TestShaders.WithDirectives("@tag LightMode UniversalForward")));
        Waiting.Until(() => CenterColor().r > 0.5f, RenderFrame);

        string source = TestShaders
            .WithDirectives("@tag LightMode UniversalForward")
            .Replace(FragmentCode, "void main() { color = vec4(0, 1, 0, 1); }");
        square.sharedMaterial = CreateMaterial(source);
        RenderFrame();
        Assert.True(CenterColor().r > 0.5f);
        // The condition is the loss of red, not the arrival of green. If the square disappeared
        // during the change, black would end the wait and the green assertion would fail.
        Waiting.Until(() => CenterColor().r < 0.1f, RenderFrame);
        Assert.True(CenterColor().g > 0.5f);
    }

    [Fact]
    public void ObjectStaysVisibleWhenGlobalTextureFormatChanges()
    {
        int textureID = Shader.PropertyToID("surroundings");
        var red = new Texture2D(1, 1);
        red.SetPixel(0, 0, Color.red);
        Shader.SetGlobalTexture(textureID, red);
        string source = TestShaders
            .WithDirectives("@tag LightMode UniversalForward")
            .Replace(FragmentCode, "uniform sampler2D surroundings;\nvoid main() { color = texture(surroundings, uv); }");
        ShowSquare(CreateMaterial(source));
        Waiting.Until(() => CenterColor().r > 0.5f, RenderFrame);

        // Only the global texture changes, not the material. The new one has 2x2 texels and a
        // second mip level of one texel, and both levels are green, so the sampled level does not
        // matter.
        var green = new Texture2D(2, 2, GraphicsFormat.R8G8B8A8_UNorm, mipChain: true);
        green.SetPixels([Color.green, Color.green, Color.green, Color.green]);
        green.SetPixels([Color.green], mip: 1);
        Shader.SetGlobalTexture(textureID, green);
        RenderFrame();
        // Although the global texture is already replaced, the square must look as before until it
        // can be drawn with the new texture.
        Assert.True(CenterColor().r > 0.5f);
        Waiting.Until(() => CenterColor().g > 0.5f, RenderFrame);
    }

    [Fact]
    public void SingleFrameCameraLeavesCompleteImage()
    {
        Material material = CreateMaterial(TestShaders.WithDirectives("@tag LightMode UniversalForward"));
        ShowSquare(material);
        Camera second = AddCamera(default, Vector3.forward);
        second.targetTexture = new(8, 8, 24);
        RenderFrame();
        // The square is missing from the camera's only regular frame, as its shader is not
        // compiled yet.
        Assert.Equal(0f, PixelOf(second.targetTexture, 4, 4).r);
        // The image must become complete without another call of RenderFrame, because a disabled
        // camera gets no further frames.
        second.enabled = false;
        Assert.Equal(1f, PixelOf(second.targetTexture, 4, 4).r);
    }

    [Fact]
    public void ObjectsStayVisibleWhenShadowsAreDisabled()
    {
        Light sun = AddSun(30f, 0f);
        ShowBox();
        sun.shadows = LightShadows.None;
        long missing;
        do
        {
            // The count is taken before the frame and compared afterwards. The loop thus runs at
            // least once and stops after a frame in which no draw was missing, and the box must be
            // visible throughout.
            missing = DriverWarmUp.MissingDraws;
            RenderFrame();
            Assert.True(CenterColor().r > 0.1f);
        } while (DriverWarmUp.MissingDraws != missing);
    }

    [Fact]
    public void ObjectsStayVisibleWhenConfigurationChanges()
    {
        NBRPRenderConfig deferredConfig = CopyConfiguration("pipeline/Deferred.json");
        asset.m_RendererConfigArray = [config, deferredConfig];
        // The second camera already uses the deferred configuration but faces away from the box.
        // The main camera is therefore the first to draw the box with that configuration.
        Camera second = AddCamera(default, Vector3.back);
        second.targetTexture = new(8, 8, 24);
        second.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 1;
        var cameraData = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddSun(30f, 0f);
        ShowBox();
        cameraData.renderConfigIndex = 1;
        // The repeated step contains the assertion, so the box must be visible in each frame until
        // the main camera's view has used the deferred configuration.
        Waiting.Until(
            () => asset.Pipeline!.GetRenderView(camera.GetInstanceID())!.HasUsed(deferredConfig),
            () =>
            {
                RenderFrame();
                Assert.True(CenterColor().r > 0.1f);
            }
        );
    }

    [Fact]
    public void NewPipelineAppearsWhenReady()
    {
        UsePipelineWith(new ColorEffect());
        RenderFrame();
        // Neither waiting for the compiler nor showing an unfinished effect is allowed, so the
        // first frame is still black.
        Assert.Equal(Color.black, CenterColor());
        Waiting.Until(() => CenterColor().r > 0.5f, RenderFrame);
    }

    [Fact]
    public void EnabledEffectAppearsWhenReady()
    {
        var effect = new ColorEffect { Enable = false };
        UsePipelineWith(effect);
        // One frame without background compilation completes the new pipeline while the effect is
        // disabled, so that only the effect remains to be compiled afterwards.
        Device.CompilesInBackground = false;
        RenderFrame();
        Device.CompilesInBackground = effect.Enable = true;
        RenderFrame();
        Assert.Equal(Color.black, CenterColor());
        Waiting.Until(() => CenterColor().r > 0.5f, RenderFrame);
    }

    [Fact]
    public void BrieflyEnabledEffectAppearsOnlyWhenReady()
    {
        var (first, second) = (new ColorEffect { Enable = false }, new GreenEffect { Enable = false });
        // The features run in the order of this list: the red effect comes after the green one and
        // covers it when both are enabled. The final wait for red relies on this.
        UsePipelineWith(second, first);
        Device.CompilesInBackground = false;
        RenderFrame();
        Device.CompilesInBackground = first.Enable = true;
        long notReadyBefore = DriverWarmUp.NotReadyDraws;
        // An increase shows that the red effect's draw was requested before it was ready.
        // Disabling the effect at this moment leaves its preparation unfinished.
        Waiting.Until(() => DriverWarmUp.NotReadyDraws > notReadyBefore, RenderFrame);

        (first.Enable, second.Enable) = (false, true);
        Waiting.Until(() => CenterColor().g > 0.5f, RenderFrame);
        first.Enable = true;
        RenderFrame();
        // Having been enabled before does not make the red effect ready, so the first frame after
        // enabling it again must still be green.
        Assert.True(CenterColor().g > 0.5f);
        Waiting.Until(() => CenterColor().r > 0.5f, RenderFrame);
    }

    [Fact]
    public void ReflectionProbeAppearsWhenComplete()
    {
        SceneLighting.skybox = CreateSkybox(Color.red);
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        Waiting.Until(() => probe.texture.Exists(), RenderFrame);
        // No further frame is rendered after the texture appears, so the probe must not expose it
        // before it contains the red sky.
        Assert.True(PixelOf(probe.texture!, 8, 8).r > 0.9f);
    }

    /// <summary>
    /// Waits until the box is visible, so that callers start from a complete image. The box is
    /// shaded, hence the low threshold.
    /// </summary>
    static void ShowBox()
    {
        AddBox(new(0f, 0f, 3f), Vector3.one, Color.white);
        Waiting.Until(() => CenterColor().r > 0.1f, RenderFrame);
    }

    /// <summary>
    /// The renderer is returned so that a test can exchange the material later. At z = 3 the square
    /// covers the center for a camera at the origin that looks forward.
    /// </summary>
    static MeshRenderer ShowSquare(Material material)
    {
        var square = new SceneObject("Square");
        square.transform.position = new(0f, 0f, 3f);
        square.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        MeshRenderer renderer = square.AddComponent<MeshRenderer>();
        renderer.sharedMaterial = material;
        return renderer;
    }

    /// <summary>
    /// The effects are added to a new copy of the default configuration, so the configuration held
    /// by the test class stays unchanged.
    /// </summary>
    static void UsePipelineWith(params INBRPRenderFeature[] effects)
    {
        NBRPRenderConfig config = CopyConfiguration("pipeline/Default.json");
        config.m_RendererFeatures.AddRange(effects);
        GraphicsSettings.renderPipelineAsset = new NimbraRenderPipelineAsset
        {
            m_DefaultConfig = config,
            m_RendererConfigArray = [config],
        };
    }

    static Color CenterColor() => PixelOf(Device.Screen, Width / 2, Height / 2);

    sealed class GreenEffect() : ColorEffect("0, 1, 0");

    /// <summary>A feature that covers the finished image with a color, which a compute shader writes.</summary>
    class ColorEffect(string color = "1, 0, 0") : INBRPRenderFeature
    {
        /// <summary>
        /// The constructor argument becomes part of the shader source, for example vec4(0, 1, 0, 1)
        /// for GreenEffect. The doubled dollar sign keeps single braces as shader text.
        /// </summary>
        readonly ComputeShader computeShader = CreateComputeShader(
            $$"""
            layout(rgba8) uniform writeonly image2D paint;
            @kernel Mix 1 1 1
            void main() { imageStore(paint, ivec2(0), vec4({{color}}, 1)); }
            """
        );
        readonly Material material = CreateMaterial(
            TestShaders.Full("uniform sampler2D paint; void main() { color = texture(paint, uv); }")
        );
        /// <summary>
        /// A single texel holds the uniform color. The compute shader can store into it only
        /// because random writes are enabled.
        /// </summary>
        readonly RenderTexture colorTexture = new(
            new RenderTextureDescription(1, 1, GraphicsFormat.R8G8B8A8_UNorm, 0) { enableRandomWrite = true }
        );

        /// <summary>
        /// Naming the pass after the type keeps ColorEffect and GreenEffect apart when both are in
        /// one graph.
        /// </summary>
        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<DummyData>(GetType().Name, InjectPoint.RenderDrawUIObject, SetUp, Render);

        /// <summary>
        /// Loading the back buffer keeps the image that is already there, so a draw that is skipped
        /// while its shader compiles leaves that image visible.
        /// </summary>
        static void SetUp(PassSetUpContext ctx, ref DummyData data) =>
            ctx.pass.OutputTextureAsColor(RTNameConst.BackBuffer, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);

        void Render(PassRenderContext ctx, ref DummyData data)
        {
            int name = Shader.PropertyToID("paint");
            // The dispatch has to come before the draw that samples its result. One group of size
            // 1 writes the only texel, and the shared name paint lets both shaders use the same
            // property ID.
            ctx.cmd.SetComputeTexture(computeShader, 0, name, colorTexture);
            ctx.cmd.Dispatch(computeShader, 0, 1, 1, 1);
            ctx.cmd.SetGlobalTexture(name, colorTexture);
            ctx.cmd.DrawProcedural(Matrix4x4.identity, material, 0, MeshTopology.Triangles, 3);
        }
    }
}
