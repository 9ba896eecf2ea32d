/*
 * Lets two cameras at the same place draw into the window or a texture and checks single pixels of
 * the result. The first clears to black and draws all layers except NearLayer; the second renders
 * later, clears only depth and draws only NearLayer. The layer given to AddSquare therefore
 * decides which of the two draws a square. Tests change flags, depths or targets, call RenderFrame
 * and read pixels with PixelOf.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

/// <summary>Tests several cameras that draw into the same target. The final effects are applied once.</summary>
public class SharedTargetTests : PipelineTest
{
    const int NearLayer = 5;

    readonly Camera first;
    readonly Camera second;

    public SharedTargetTests()
    {
        first = AddCamera(default, Vector3.forward);
        first.clearFlags = CameraClearFlags.SolidColor;
        first.backgroundColor = Color.black;
        first.cullingMask = ~(1 << NearLayer);
        second = AddCamera(default, Vector3.forward);
        second.clearFlags = CameraClearFlags.Depth;
        second.depth = 1f;
        second.cullingMask = 1 << NearLayer;
    }

    [Theory]
    [InlineData(false, 1f, 255)]
    [InlineData(false, 0.5f, 188)]
    // This is the result of the tone mapping curve that the volume selects.
    [InlineData(true, 1f, 231)]
    public void ColorIsSameForAllCamerasAndTargets(bool hasEffects, float brightness, int expected)
    {
        // Only the first camera gets the component, yet the square of the second must have the
        // same color. Without effects, the volume must change nothing.
        first.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderPostProcessing = hasEffects;
        AddVolume<Tonemapping>().mode.value = TonemappingMode.ACES;
        AddSquare(0, new(-1.1f, 0f, 3f), brightness);
        AddSquare(NearLayer, new(1.1f, 0f, 3f), brightness);
        RenderFrame();
        Check(Device.Screen);
        RenderTexture texture = new(Width, Height, 24, GraphicsFormat.R8G8B8A8_SRGB);
        first.targetTexture = second.targetTexture = texture;
        RenderFrame();
        Check(texture);

        void Check(RenderTexture target)
        {
            // A linear 0.5 is stored as about 0.735 in sRGB, which is 188 of 255. Encoding it
            // twice, once per camera, would give about 223.
            foreach (int x in (int[])[Width / 3, Width * 2 / 3])
                Assert.Equal(expected, PixelOf(target, x, Height / 2).g * 255f, 1.1f);
            Assert.Equal(0f, PixelOf(target, 2, 2).g);
        }
    }

    [Theory]
    [InlineData(CameraClearFlags.Depth, 1f)]
    [InlineData(CameraClearFlags.Nothing, 0f)]
    public void KeptDepthHidesObjectsBehind(CameraClearFlags flags, float expected)
    {
        second.clearFlags = flags;
        AddSquare(0, new(0f, 0f, 3f), 0f);
        // The white square lies behind the black one, so it is visible only if the second camera
        // clears the depth that the first has written.
        AddSquare(NearLayer, new(0f, 0f, 4f), 1f);
        RenderFrame();
        Assert.Equal(expected, PixelOf(Device.Screen, Width / 2, Height / 2).g);
    }

    [Fact]
    public void CameraCanBeDisabledWhileOthersRender()
    {
        first.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddSquare(0, new(0f, 0f, 3f), 1f);
        PipelineBase.BeginCameraRendering += DisableFirst;
        RenderFrame();
        // The event is static, so a remaining handler would also act on later frames.
        PipelineBase.BeginCameraRendering -= DisableFirst;
        Assert.Equal(1f, PixelOf(Device.Screen, Width / 2, Height / 2).g);
        Assert.Null(asset.Pipeline!.GetRenderView(first.GetInstanceID()));

        // The first camera is switched off when the second begins, after its own image is drawn.
        // That image must stay although its view is gone.
        void DisableFirst(RenderContext context, Camera renderedCamera) => first.sceneObject.SetActive(renderedCamera != second);
    }

    [Fact]
    public void CameraWithOtherTargetRendersInDepthOrder()
    {
        Camera textureCamera = AddCamera(default, Vector3.back);
        textureCamera.clearFlags = CameraClearFlags.SolidColor;
        textureCamera.depth = 0.5f;
        textureCamera.targetTexture = new(16, 16, 24, GraphicsFormat.R8G8B8A8_UNorm);
        AddSquare(NearLayer, new(0f, 0f, 3f), 1f).GetComponent<Renderer>()!.sharedMaterial!.mainTexture =
            textureCamera.targetTexture;
        // The texture camera renders between the other two and looks away from the square. The
        // second color reveals a texture that is one frame old, which would still be red.
        foreach (Color color in (Color[])[Color.red, Color.green])
        {
            textureCamera.backgroundColor = color;
            RenderFrame();
            Assert.Equal(color, PixelOf(Device.Screen, Width / 2, Height / 2));
        }
    }

    /// <summary>
    /// The last camera draws into a texture. The window must show the image of the last camera that has cleared the window.
    /// </summary>
    [Fact]
    public void LastClearingCameraIsVisible()
    {
        RenderTexture texture = new(16, 16, 24, GraphicsFormat.R8G8B8A8_UNorm);
        Camera[] cameras = new[]
        {
            first,
            AddCamera(default, Vector3.back),
            second,
            AddCamera(default, Vector3.back),
            AddCamera(default, Vector3.back),
        };
        // The depth equals the index: camera 2 draws the white square, camera 3 then clears the
        // window to green, and camera 4 draws only into the texture.
        for (int i = 0; i < cameras.Length; i++)
            cameras[i].depth = i;
        cameras[1].targetTexture = cameras[4].targetTexture = texture;
        cameras[1].clearFlags = cameras[3].clearFlags = CameraClearFlags.SolidColor;
        cameras[4].clearFlags = CameraClearFlags.Depth;
        cameras[3].backgroundColor = Color.green;
        AddSquare(NearLayer, new(0f, 0f, 3f), 1f);
        RenderFrame();
        Assert.Equal(Color.green, PixelOf(Device.Screen, Width / 2, Height / 2));
    }

    [Fact]
    public void OtherCamerasRenderAfterErrorOfFirst()
    {
        // The index 7 leads to no configuration, so the first camera fails. The error is reported
        // instead of thrown to the caller.
        first.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 7;
        AddSquare(NearLayer, new(0f, 0f, 3f), 1f);
        RenderFrame();
        Assert.Contains("RenderConfig is Null", TakeProblem());
        Assert.Equal(1f, PixelOf(Device.Screen, Width / 2, Height / 2).g);
    }

    static SceneObject AddSquare(int layer, Vector3 position, float brightness)
    {
        var square = new SceneObject("Square") { layer = layer };
        square.transform.position = position;
        square.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        // The brightness is linear and is converted to a gamma color: 0.5 becomes about 0.735,
        // while 0 and 1 stay. Each square has its own material, so a test can give a texture to
        // one alone.
        square.AddComponent<MeshRenderer>().sharedMaterial = new(Shader.Find("Objects/Unlit")!)
        {
            color = new Color(brightness, brightness, brightness).gamma,
        };
        return square;
    }
}
