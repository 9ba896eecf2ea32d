using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using Tests;

namespace PipelineTests.Frame;

/// <summary>What the driver has yet to compile comes into the picture later, so that no frame waits for it.</summary>
public class NewThingsTests : PipelineTest
{
    const string Shown = "void main() { color = texture(_BaseMap, uv) * _BaseColor; }";

    public NewThingsTests()
    {
        Camera camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        // A scene begins with a complete picture.
        RenderFrame();
        Device.DrawsNewThingsLater = true;
    }

    public override void Dispose()
    {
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
        var square = new SceneObject("Square");
        square.transform.position = new(0f, 0f, 3f);
        square.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        square.AddComponent<MeshRenderer>().sharedMaterial = material;
        RenderFrame();
        Assert.Equal(Color.black, Middle());
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);

        material.EnableKeyword("GREEN");
        RenderFrame();
        Assert.True(Middle().r > 0.5f);
        Waiting.Until(() => Middle().g > 0.5f, RenderFrame);
        Assert.True(Middle().r < 0.1f);
    }

    [Fact]
    public void AnotherPipelineIsSeenOnceItIsReady()
    {
        NBRPRenderConfig other = CopyOf("pipeline/Default.json");
        Material red = MaterialOf(TestShaders.Full("void main() { color = vec4(1, 0, 0, 1); }"));
        other.m_RendererFeatures.Add(new Painter(red));
        GraphicsSettings.renderPipelineAsset = new NimbraRenderPipelineAsset
        {
            m_DefaultConfig = other,
            m_RendererConfigArray = [other],
        };
        RenderFrame();
        Assert.Equal(Color.black, Middle());
        Waiting.Until(() => Middle().r > 0.5f, RenderFrame);
    }

    static Color Middle() => PixelOf(Device.Screen, Width / 2, Height / 2);

    /// <summary>Covers the finished picture.</summary>
    sealed class Painter(Material material) : INBRPRenderFeature
    {
        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<DummyData>("Painter", InjectPoint.RenderDrawUIObject, SetUp, Render);

        static void SetUp(PassSetUpContext ctx, ref DummyData data) =>
            ctx.pass.OutputTextureAsColor(RTNameConst.BackBuffer, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);

        void Render(PassRenderContext ctx, ref DummyData data) =>
            ctx.cmd.DrawProcedural(Matrix4x4.identity, material, 0, MeshTopology.Triangles, 3);
    }
}
