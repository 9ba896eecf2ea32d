/*
 * Builds small scenes and checks the rendered result through single pixels or whole screen
 * captures. Each test places its own camera and objects with helpers inherited from PipelineTest,
 * calls RenderFrame, and then reads the camera's target texture or the screen. The tests cover
 * meshes submitted for one frame, precision far from the origin, multisampled targets and the
 * render graph's debug view.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

public class ForwardTests : PipelineTest
{
    [Fact]
    public void DrawnMeshIsVisibleForOneFrame()
    {
        RenderTexture canvas = CreateCanvas(32);
        Camera camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        camera.targetTexture = canvas;
        var material = new Material(Shader.Find("Objects/Unlit")!);
        // The order of these calls matters: the second one submits nothing, so a mesh left over
        // from the first frame would still give 1 instead of the black background's 0.
        Assert.Equal(1f, DrawInLayer(0));
        Assert.Equal(0f, DrawInLayer(null));
        // 1 << 5 has only bit 5 set, so a mesh drawn in layer 0 is culled while one in layer 5
        // stays visible.
        camera.cullingMask = 1 << 5;
        Assert.Equal(0f, DrawInLayer(0));
        Assert.Equal(1f, DrawInLayer(5));

        // With null, a frame is rendered without submitting the mesh.
        float DrawInLayer(int? layer)
        {
            if (layer is { } number)
                Graphics.DrawMesh(Shapes.Quad, Matrix4x4.Translate(new(0f, 0f, 3f)), material, number);
            RenderFrame();
            return PixelOf(canvas, 16, 16).r;
        }
    }

    /// <summary>
    /// Far from the world origin, rounding errors must not move objects relative to each other while the camera rotates.
    /// </summary>
    [Fact]
    public void ImageIsStableFarFromOrigin()
    {
        // The thin posts run from (-4, 0, 6) for i = 0 to (4, 1, 2) for i = 8, so they lie at
        // different depths and heights.
        for (int i = 0; i < 9; i++)
            AddBox(new(i - 4f, 0.125f * i, 6f - 0.5f * i), new(0.125f, 1f, 0.125f), Color.white);
        AddBox(new(0f, -0.5f, 5f), new(20f, 1f, 20f), Color.gray);
        AddBox(new(0f, 0f, 3f), Vector3.one, default).GetComponent<Renderer>()!.sharedMaterial = new(
            Shader.Find("Objects/Decal")!
        );
        Camera camera = AddCamera(new(0f, 2f, -2f), default);
        AddSun(40f, 30f).shadows = LightShadows.None;
        byte[] pixelsAtOrigin = RenderRotation();
        // Camera and sun are moved along with the boxes, so relative positions stay the same and
        // only the size of the coordinates changes.
        foreach (SceneObject rootObject in SceneManager.activeScene.GetRootObjects())
            rootObject.transform.position += new Vector3(8000f, 64f, 6000f);
        byte[] distantPixels = RenderRotation();
        // The byte differences are computed as int, so they cannot wrap around. The largest one
        // may be 8 of 255 steps.
        Assert.InRange(pixelsAtOrigin.Zip(distantPixels, static (a, b) => Math.Abs(a - b)).Max(), 0, 8);

        byte[] RenderRotation() =>
            [
                .. Enumerable
                    .Range(0, 5)
                    .SelectMany(step =>
                    {
                        // The yaw takes the values 0, 3.7, 7.4, 11.1 and 14.8 degrees. It is set
                        // absolutely, so both calls see the same five views.
                        camera.transform.rotation = Quaternion.Euler(15f, step * 3.7f, 0f);
                        RenderFrame();
                        return ImageFile.Decode(ScreenCapture.EncodePng(Device.Screen))!.Texels;
                    }),
            ];
    }

    [Theory]
    [InlineData("pipeline/Default.json")]
    [InlineData("pipeline/Deferred.json")]
    public void CameraCanDrawOnMultisampledTexture(string configuration)
    {
        asset.m_RendererConfigArray[0] = CopyConfiguration(configuration);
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
    public void DebugViewShowsGraphTexture()
    {
        Camera camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = new(1f, 0.5f, 0f);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddVolume<Tonemapping>().mode.value = TonemappingMode.ACES;
        RenderGraphViewRuntimeManager.isDebug = true;
        RenderFrame();
        // The flag is static, so it is reset before the assertion; otherwise a failure would leave
        // it set for later tests.
        RenderGraphViewRuntimeManager.isDebug = false;
        // The debug view shows the background's green of 0.5 unchanged, whereas the normal frame
        // below is tonemapped and must differ from it by more than the tolerance.
        Assert.Equal(0.5f, PixelOf(Device.Screen, 8, 8).g, 0.01f);
        RenderFrame();
        Assert.NotEqual(0.5f, PixelOf(Device.Screen, 8, 8).g, 0.01f);
    }
}
