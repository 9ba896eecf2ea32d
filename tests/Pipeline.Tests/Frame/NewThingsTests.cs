/*
 * Switches Device.DrawsNewThingsLater on after one complete frame, then introduces materials,
 * textures, configurations or features and watches the middle of the screen. Most tests render one
 * frame, assert that the old picture is still there, and then let Waiting.Until repeat RenderFrame
 * until the new look appears. ShowSquare and ShowBox add the objects, and UsePipelineWith installs
 * a pipeline whose Painter features cover the image with a color. Middle only reads the screen, so
 * a frame must be rendered before it.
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
public class NewThingsTests : PipelineTest
{
    /// <summary>
    /// This must match the text in TestShaders exactly. Replace returns the source unchanged if it
    /// finds nothing, and the tests would then run with the textured shader.
    /// </summary>
    const string Shown = "void main() { color = texture(_BaseMap, uv) * _BaseColor; }";

    readonly Camera camera;

    public NewThingsTests()
    {
        camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        // The first frame of a scene is rendered completely, so render it before the mode is enabled.
        RenderFrame();
        Device.DrawsNewThingsLater = true;
    }

    public override void Dispose()
    {
        // The flag is static and would otherwise stay on for later tests.
        Device.DrawsNewThingsLater = false;
        base.Dispose();
        Device.End();
    }

    [Fact]
    public void AThingAppearsLaterAndLooksAsBeforeUntilItsNewLookIsThere()
    {
        Material material = MaterialOf(
            TestShaders
                .With("@tag LightMode UniversalForward\n@keywords GREEN")
                .Replace(
                    Shown,
                    "#ifdef GREEN\nvoid main() { color = vec4(0, 1, 0, 1); }\n#else\nvoid main() { color = vec4(1, 0, 0, 1); }\n#endif"
                )
        );
        ShowSquare(material);
        RenderFrame();
        // The frame must not wait for the shader, so the square is still missing and the
        // background shows.
        Assert.Equal(Color.black, Middle());
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);

        // The keyword selects a variant that has not been drawn yet. Until it is ready, the square
        // must stay red instead of disappearing.
        material.EnableKeyword("GREEN");
        RenderFrame();
        Assert.True(Middle().r > 0.5f);
        Waiting.Until(() => Middle().g > 0.5f, RenderFrame);
        Assert.True(Middle().r < 0.1f);
    }

    [Fact]
    public void AThingKeepsItsMaterialUntilTheNextOneIsReady()
    {
        MeshRenderer square = ShowSquare(MaterialOf(TestShaders.With("@tag LightMode UniversalForward")));
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);

        string green = TestShaders
            .With("@tag LightMode UniversalForward")
            .Replace(Shown, "void main() { color = vec4(0, 1, 0, 1); }");
        square.sharedMaterial = MaterialOf(green);
        RenderFrame();
        Assert.True(Middle().r > 0.5f);
        // Waiting for red to fall, rather than for green to rise, also catches a frame without the
        // square: black would end the wait, and the next assertion would fail.
        Waiting.Until(() => Middle().r < 0.1f, RenderFrame);
        Assert.True(Middle().g > 0.5f);
    }

    [Fact]
    public void AThingLooksAsBeforeWhileWhatAllReadHasAnotherForm()
    {
        int shared = Shader.PropertyToID("surroundings");
        var red = new Texture2D(1, 1);
        red.SetPixel(0, 0, Color.red);
        Shader.SetGlobalTexture(shared, red);
        string mirror = TestShaders
            .With("@tag LightMode UniversalForward")
            .Replace(Shown, "uniform sampler2D surroundings;\nvoid main() { color = texture(surroundings, uv); }");
        ShowSquare(MaterialOf(mirror));
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);

        // The material stays the same here; only the global texture it reads changes, from one
        // texel to 2x2 with mipmaps. Both levels are filled, four texels and then one, so the
        // result is green whichever level is sampled.
        var green = new Texture2D(2, 2, GraphicsFormat.R8G8B8A8_UNorm, mipChain: true);
        green.SetPixels([Color.green, Color.green, Color.green, Color.green]);
        green.SetPixels([Color.green], mip: 1);
        Shader.SetGlobalTexture(shared, green);
        RenderFrame();
        // The global texture is already green, but the square must keep its red look until it can
        // be drawn with the new one.
        Assert.True(Middle().r > 0.5f);
        Waiting.Until(() => Middle().g > 0.5f, RenderFrame);
    }

    [Fact]
    public void ACameraThatRanForOneFrameLeavesAWholePicture()
    {
        Material material = MaterialOf(TestShaders.With("@tag LightMode UniversalForward"));
        ShowSquare(material);
        Camera second = AddCamera(default, Vector3.forward);
        second.targetTexture = new(8, 8, 24);
        RenderFrame();
        // The only frame of this camera lacks the square, because its shader is not ready.
        Assert.Equal(0f, PixelOf(second.targetTexture, 4, 4).r);
        // No RenderFrame follows, so the picture has to be completed without another regular frame
        // once the camera is disabled.
        second.enabled = false;
        Assert.Equal(1f, PixelOf(second.targetTexture, 4, 4).r);
    }

    [Fact]
    public void ThingsStayWhenShadowsAreSwitchedOff()
    {
        Light sun = AddSun(30f, 0f);
        ShowBox();
        sun.shadows = LightShadows.None;
        long missing;
        do
        {
            // The counter is read before the frame and compared after it, so the loop ends with
            // the first frame that misses no draw. The box must be visible in all frames up to
            // then.
            missing = FirstDraws.Missing;
            RenderFrame();
            Assert.True(Middle().r > 0.1f);
        } while (FirstDraws.Missing != missing);
    }

    [Fact]
    public void ThingsStayWhenTheirCameraFollowsAnotherOneToItsConfiguration()
    {
        NBRPRenderConfig evening = CopyOf("pipeline/Deferred.json");
        asset.m_RendererConfigArray = [config, evening];
        // This camera uses the second configuration from the start but looks away from the box, so
        // the box itself has not been drawn with that configuration when the main camera switches
        // to it.
        Camera second = AddCamera(default, Vector3.back);
        second.targetTexture = new(8, 8, 24);
        second.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 1;
        var data = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddSun(30f, 0f);
        ShowBox();
        data.renderConfigIndex = 1;
        // The assertion is part of the repeated step, so a single frame without the box fails the
        // test. The wait ends when the main camera's view has used the new configuration.
        Waiting.Until(
            () => asset.Pipeline!.GetRenderView(camera.GetInstanceID())!.HasHad(evening),
            () =>
            {
                RenderFrame();
                Assert.True(Middle().r > 0.1f);
            }
        );
    }

    [Fact]
    public void AnotherPipelineIsSeenOnceItIsReady()
    {
        UsePipelineWith(new Painter());
        RenderFrame();
        // The painter's red must not appear before its shaders are ready, and the frame must not
        // wait for them.
        Assert.Equal(Color.black, Middle());
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);
    }

    [Fact]
    public void AnEffectThatIsSwitchedOnIsSeenOnceItIsReady()
    {
        var painter = new Painter { Enable = false };
        UsePipelineWith(painter);
        // With the mode off, the new pipeline gets one complete frame while the effect is still
        // disabled. After that, only the effect is new.
        Device.DrawsNewThingsLater = false;
        RenderFrame();
        Device.DrawsNewThingsLater = painter.Enable = true;
        RenderFrame();
        Assert.Equal(Color.black, Middle());
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);
    }

    [Fact]
    public void AnEffectThatWasSwitchedOnTooShortlyIsNotSeenUnprepared()
    {
        var (first, second) = (new Painter { Enable = false }, new Greener { Enable = false });
        // The red painter is added after the green one and therefore covers it when both are
        // enabled. In the reverse order, the last wait for red would not end.
        UsePipelineWith(second, first);
        Device.DrawsNewThingsLater = false;
        RenderFrame();
        Device.DrawsNewThingsLater = first.Enable = true;
        long unready = FirstDraws.Unready;
        // The counter rises once a draw was attempted whose shader was not ready. Only then is the
        // first effect switched off, so it is interrupted during its preparation.
        Waiting.Until(() => FirstDraws.Unready > unready, RenderFrame);

        (first.Enable, second.Enable) = (false, true);
        Waiting.Until(() => Middle().g > 0.5f, RenderFrame);
        first.Enable = true;
        RenderFrame();
        // The earlier attempt must not make the red effect count as ready, so the green image
        // stays for now.
        Assert.True(Middle().g > 0.5f);
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);
    }

    [Fact]
    public void AReflectionIsThereOnceItIsWhole()
    {
        SceneLighting.skybox = SkyOf(Color.red);
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        Waiting.Until(() => probe.texture.Exists(), RenderFrame);
        // The texture is checked as soon as it exists, so a probe that published a partly rendered
        // texture would fail here.
        Assert.True(PixelOf(probe.texture!, 8, 8).r > 0.9f);
    }

    /// <summary>
    /// Returns only when the box is visible, so callers can require that it stays so. The low
    /// threshold leaves room for shading.
    /// </summary>
    static void ShowBox()
    {
        AddBox(new(0f, 0f, 3f), Vector3.one, Color.white);
        Waiting.Until(() => Middle().r > 0.1f, RenderFrame);
    }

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
    /// The features go into a fresh copy of the default configuration, not into the one the test
    /// class holds.
    /// </summary>
    static void UsePipelineWith(params INBRPRenderFeature[] painters)
    {
        NBRPRenderConfig config = CopyOf("pipeline/Default.json");
        config.m_RendererFeatures.AddRange(painters);
        GraphicsSettings.renderPipelineAsset = new NimbraRenderPipelineAsset
        {
            m_DefaultConfig = config,
            m_RendererConfigArray = [config],
        };
    }

    /// <summary>
    /// Reads the last rendered image without rendering, which makes it usable as a condition in
    /// Waiting.Until.
    /// </summary>
    static Color Middle() => PixelOf(Device.Screen, Width / 2, Height / 2);

    sealed class Greener() : Painter("0, 1, 0");

    /// <summary>A feature that covers the finished image with a color, which a compute shader writes.</summary>
    class Painter(string colour = "1, 0, 0") : INBRPRenderFeature
    {
        /// <summary>
        /// The color is inserted into the shader source as text: "1, 0, 0" becomes vec4(1, 0, 0,
        /// 1). Because of the two dollar signs, single braces remain part of the shader.
        /// </summary>
        readonly ComputeShader mixer = ComputeOf(
            $$"""
            layout(rgba8) uniform writeonly image2D paint;
            @kernel Mix 1 1 1
            void main() { imageStore(paint, ivec2(0), vec4({{colour}}, 1)); }
            """
        );
        readonly Material material = MaterialOf(
            TestShaders.Full("uniform sampler2D paint; void main() { color = texture(paint, uv); }")
        );
        /// <summary>
        /// One texel is enough for a uniform color. Random write access is needed because the
        /// compute shader stores into the texture as an image.
        /// </summary>
        readonly RenderTexture paint = new(
            new RenderTextureDescription(1, 1, GraphicsFormat.R8G8B8A8_UNorm, 0) { enableRandomWrite = true }
        );

        /// <summary>
        /// The type name serves as the pass name, so Painter and Greener get different passes in
        /// the same graph.
        /// </summary>
        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<DummyData>(GetType().Name, InjectPoint.RenderDrawUIObject, SetUp, Render);

        /// <summary>
        /// The back buffer is loaded, not cleared, so the image below remains if the draw is left
        /// out.
        /// </summary>
        static void SetUp(PassSetUpContext ctx, ref DummyData data) =>
            ctx.pass.OutputTextureAsColor(RTNameConst.BackBuffer, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);

        void Render(PassRenderContext ctx, ref DummyData data)
        {
            int name = Shader.PropertyToID("paint");
            // The compute shader must fill the texture before the draw samples it. Both shaders
            // call it paint, so one property ID serves for both bindings.
            ctx.cmd.SetComputeTexture(mixer, 0, name, paint);
            ctx.cmd.Dispatch(mixer, 0, 1, 1, 1);
            ctx.cmd.SetGlobalTexture(name, paint);
            ctx.cmd.DrawProcedural(Matrix4x4.identity, material, 0, MeshTopology.Triangles, 3);
        }
    }
}
