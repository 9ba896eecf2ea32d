using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

public class ForwardTests : PipelineTest
{
    [Fact]
    public void AMeshWithoutAnObjectIsDrawnForOneFrame()
    {
        RenderTexture canvas = Canvas(32);
        Camera camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        camera.targetTexture = canvas;
        var material = new Material(Shader.Find("Objects/Unlit")!);
        Assert.Equal(1f, Center(0));
        Assert.Equal(0f, Center(null));
        camera.cullingMask = 1 << 5;
        Assert.Equal(0f, Center(0));
        Assert.Equal(1f, Center(5));

        float Center(int? layer)
        {
            if (layer is { } number)
                Graphics.DrawMesh(Shapes.Quad, Matrix4x4.Translate(new(0f, 0f, 3f)), material, number);
            RenderFrame();
            return PixelOf(canvas, 16, 16).r;
        }
    }

    [Theory]
    [InlineData("pipeline/Default.json")]
    [InlineData("pipeline/Deferred.json")]
    public void ACameraAddsToATextureWithSeveralSamples(string configuration)
    {
        asset.m_RendererConfigArray[0] = CopyOf(configuration);
        Camera camera = AddCamera(default, Vector3.forward);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        camera.clearFlags = CameraClearFlags.Depth;
        camera.targetTexture = new(new RenderTextureDescription(32, 32, GraphicsFormat.R8G8B8A8_UNorm, 0) { msaaSamples = 4 });
        Graphics.DrawMesh(
            Shapes.Quad,
            Matrix4x4.Translate(new(0f, 0f, 3f)),
            new Material(Shader.Find("Objects/Unlit")!),
            layer: 0
        );
        RenderFrame();
        Assert.Equal(1f, PixelOf(camera.targetTexture, 16, 16).r);
    }

    [Fact]
    public void TheDebugViewShowsATextureOfTheGraph()
    {
        Camera camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = new(1f, 0.5f, 0f);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddVolume<Tonemapping>().mode.value = TonemappingMode.ACES;
        RenderGraphViewRuntimeManager.isDebug = true;
        RenderFrame();
        RenderGraphViewRuntimeManager.isDebug = false;
        Assert.Equal(0.5f, PixelOf(Device.Screen, 8, 8).g, 0.01f);
        RenderFrame();
        Assert.NotEqual(0.5f, PixelOf(Device.Screen, 8, 8).g, 0.01f);
    }
}
