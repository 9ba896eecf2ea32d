/*
 * Renders a coloured square and checks the scene dissolve by reading screen pixels and counting
 * cameras. The constructor installs the pipeline, a main camera and a square across the middle of
 * the view; the dissolve tests then capture images into DissolveScene, change the scene and ask
 * for a blend. DissolveScene holds its state statically, so Dispose releases it before the base
 * class cleans up. One further test checks that SwitchPipeline installs a pipeline asset.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using PipelineTests;
using VoskEngine;

namespace GameTests.Rendering;

public class DissolveTests : PipelineTest
{
    readonly Camera camera;
    readonly SceneObject square;

    public DissolveTests()
    {
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json");
        camera = AddCamera(default, Vector3.forward);
        camera.tag = "MainCamera";
        square = AddBox(new(0f, 0f, 5f), new(20f, 20f, 0.1f), Color.white);
    }

    public override void Dispose()
    {
        DissolveScene.Release();
        base.Dispose();
    }

    void SetSquareColor(Color color) =>
        square.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = color };

    static Color CenterColor
    {
        // Each read renders a frame first, so the result shows the scene as it is now, and reading
        // twice renders twice.
        get
        {
            RenderFrame();
            return PixelOf(Device.Screen, Width / 2, Height / 2);
        }
    }

    [Fact]
    public void DissolveBlendsBetweenCapturedImages()
    {
        SetSquareColor(new(0.8f, 0.1f, 0.1f));
        Color red = CenterColor;
        DissolveScene.Capture(0, 9);
        // Another capture to the same slot replaces the previous camera.
        DissolveScene.Capture(0, 9);
        RenderFrame();
        Assert.Equal(2, Camera.allCamerasCount);
        // The indices 2 and -1 lie outside the two slots, 0 and 1, so the count stays at the main
        // camera plus one capture camera.
        DissolveScene.Capture(2, 9);
        DissolveScene.Capture(-1, 9);
        Assert.Equal(2, Camera.allCamerasCount);
        // From here on, only the second camera is active.
        SceneObject.Find("Dissolve_Camera")!.SetActive(false);
        SetSquareColor(new(0.1f, 0.1f, 0.8f));
        Color blue = CenterColor;
        // Slot 0 still holds the red image because its camera is inactive, so 0 must show red and
        // 1 blue.
        DissolveScene.Capture(1, 9);

        DissolveScene.LerpDissolve(0f);
        Assert.Equal(1, Camera.allCamerasCount);
        AssertNear((Vector4)red, (Vector4)CenterColor);
        DissolveScene.LerpDissolve(1f);
        AssertNear((Vector4)blue, (Vector4)CenterColor);
        DissolveScene.LerpDissolve(0.5f);
        RenderFrame();
        Reference.Check(Device.Screen, "Dissolve");
    }

    [Fact]
    public void CaptureExcludesLayer()
    {
        SetSquareColor(Color.white);
        square.layer = 6;
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        Assert.True(CenterColor.r > 0.5f);
        DissolveScene.Capture(0, 6);
        // The square leaves layer 6 after the capture, so the exclusion is tested as it stood at
        // capture time.
        square.layer = 5;
        DissolveScene.LerpDissolve(0f);
        Assert.Equal(0f, CenterColor.r, 0.01f);
    }

    [Fact]
    public void CaptureSizeFollowsWindow()
    {
        DissolveScene.Capture(0, 9);
        Camera copy = SceneObject.Find("Dissolve_Camera")!.GetComponent<Camera>()!;
        Assert.Equal((Width, Height), (copy.targetTexture!.width, copy.targetTexture.height));
        Resize(320, 240);
        Assert.Equal((320, 240), (copy.targetTexture!.width, copy.targetTexture.height));
        Assert.NotEqual(Color.clear, PixelOf(copy.targetTexture, 160, 120));
        Resize(Width, Height);
    }

    /// <summary>
    /// Limits the length of the four-channel difference, not each channel: 0.01 off in three
    /// channels gives about 0.017 and passes, while 0.03 off in one channel fails.
    /// </summary>
    static void AssertNear(Vector4 expected, Vector4 actual) =>
        Assert.True((expected - actual).magnitude < 0.02f, $"{actual} instead of {expected}");

    [Fact]
    public void SwitchPipelineInstallsPipelineAsset()
    {
        const string Asset = "Assets/Package/Rendering/PipelineAsset/NBRPRenderPipelineAssert.asset";
        using var packed = new PackedAssets((Asset, File.ReadAllText(Path.Combine(AppContext.BaseDirectory, "content", Asset))));
        GraphicsSettings.renderPipelineAsset = null;
        SwitchPipeline.SwitchNBRPPipeLine();
        Assert.NotNull(NimbraRenderPipelineAsset.nimbraAsset);
    }
}
