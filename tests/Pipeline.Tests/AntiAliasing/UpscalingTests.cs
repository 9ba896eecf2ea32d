/*
 * Renders a slanted edge between black and white twice, first before and then after the upscaling
 * feature is configured, and compares the two images row by row. The sum of the brightness in a
 * row gives the position of the edge with subpixel precision, and the number of gray pixels shows
 * how sharp it is.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.AntiAliasing;

public class UpscalingTests : PipelineTest
{
    /// <summary>Upscaling must keep the position and the sharpness of the edge of a white sheet in each row.</summary>
    [Theory]
    [InlineData(Width, 2f, false, false)]
    [InlineData(Width, 2f, true, true)]
    [InlineData(Width - 1, 1.5f, true, false)]
    [InlineData(Width - 1, 1f, false, true)]
    public void UpscalingKeepsEdgePositionAndSharpness(int width, float scale, bool simplified, bool sharpen)
    {
        Resize(width, Height);
        Camera camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        SceneObject sheet = AddBox(new(10f, 0f, 10f), new(20f, 40f, 0.1f), Color.white);
        // The tilt makes the edge cross the rows at different subpixel positions.
        sheet.transform.eulerAngles = new(0f, 0f, 20f);
        sheet.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!);
        RenderFrame();
        float[] before = CountWhitePixels(width);

        RenderFeatureFSR feature = Feature;
        (feature.Enable, feature.Scale, feature.m_simplified, feature.m_sharpen) = (true, scale, simplified, sharpen);
        RenderFrame();
        float[] after = CountWhitePixels(width);
        // The tolerance grows with the scale: at a scale of 2, the edge may move by 1.2 pixels.
        for (int y = 0; y < Height; y++)
            Assert.Equal(before[y], after[y], scale * 0.6f);
    }

    RenderFeatureFSR Feature => (RenderFeatureFSR)config.m_RendererFeatures.Find(feature => feature is RenderFeatureFSR)!;

    /// <summary>Returns the number of white pixels in each row, and checks that only a few pixels in a row are gray.</summary>
    static float[] CountWhitePixels(int width)
    {
        Color[] pixels = PixelsOf(Device.Screen);
        var sums = new float[Height];
        for (int y = 0; y < Height; y++)
        {
            int grayPixels = 0;
            for (int x = 0; x < width; x++)
            {
                float brightness = pixels[y * width + x].g;
                // A gray pixel counts as a fraction, so an edge that covers half a pixel adds 0.5
                // to the row.
                sums[y] += brightness;
                grayPixels += brightness is > 0.1f and < 0.9f ? 1 : 0;
            }
            Assert.InRange(grayPixels, 0, 3);
        }
        return sums;
    }
}
