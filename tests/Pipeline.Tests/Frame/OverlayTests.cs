using Engine;

namespace PipelineTests.Frame;

public class OverlayTests : PipelineTest
{
    [Fact]
    public void OverlayCoversSceneWithCorrectProportions()
    {
        Camera camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = new(1f, 0f, 0f);
        camera.targetTexture = CreateCanvas(64, GraphicsFormat.R8G8B8A8_SRGB);
        var overlay = new Texture2D(2, 1);
        overlay.SetPixels([new Color(0.25f, 0.5f, 0.75f), new Color(0.25f, 0.5f, 0.75f)]);
        overlay.Apply();
        RenderFrame();
        Assert.True(PixelOf(camera.targetTexture, 32, 4).r > 0.5f);

        camera.overlay = overlay;
        RenderFrame();
        Color pixel = PixelOf(camera.targetTexture, 32, 32);
        Assert.Equal(0.25f, pixel.r, 0.01f);
        Assert.Equal(0.75f, pixel.b, 0.01f);
        // The overlay is twice as wide as high, so there are black bars above and below it in a square target.
        Assert.Equal(Color.black with { a = 1f }, PixelOf(camera.targetTexture, 32, 4) with { a = 1f });
    }
}
