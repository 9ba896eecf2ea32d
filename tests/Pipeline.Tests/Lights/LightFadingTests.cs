using Engine;
using Engine.Rendering;

namespace PipelineTests.Lights;

/// <summary>
/// Tests that lights and their shadows do not appear or disappear abruptly if there are more of them than the limits allow.
/// </summary>
public class LightFadingTests : PipelineTest
{
    const int LightCount = 60;
    const int Steps = 120;
    const double FrameLength = 1.0 / 60.0;

    /// <param name="width">
    /// The size of the ground objects. A few lights affect a small object, and more than the limit affect a large one.
    /// </param>
    [Theory]
    [InlineData(LightShadows.None, 2f)]
    [InlineData(LightShadows.None, 60f)]
    [InlineData(LightShadows.Soft, 2f)]
    public void LightsAndShadowsFadeGradually(LightShadows shadows, float width)
    {
        SceneLighting.ambientProbe = default;
        for (float z = 0f; z < 60f; z += width)
            AddBox(new(0f, -0.5f, z + width / 2f), new(20f, 1f, width), Color.white);
        for (int i = 0; i < 20; i++)
            AddBox(new(0f, 0.5f, i * 3f), new(0.5f, 1f, 0.5f), Color.white);
        var lights = new Light[LightCount];
        for (int i = 0; i < LightCount; i++)
        {
            Light light = lights[i] = new SceneObject("Light").AddComponent<Light>();
            (light.type, light.spotAngle, light.range, light.intensity) = (LightType.Spot, 120f, 5f, 1.5f);
            light.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
            light.shadows = shadows;
        }
        AddCamera(new(0f, 7f, 3f), new(0f, 0f, 15f));

        byte[] previous = [];
        int maxChange = 0;
        for (int step = 0; step < Steps; step++)
        {
            // Move the lights towards the camera instead of moving the camera, so that the edges in the image stay in place.
            for (int i = 0; i < LightCount; i++)
                lights[i].transform.position = new(i % 2 == 0 ? -2f : 2f, 2.5f, i * 0.3f + 0.1f * (i % 3) - step * 0.01f);
            Engine.Frame.Run(FrameLength);
            CameraRendering.RenderFrame();
            byte[] current = Downsample(ImageFile.Decode(ScreenCapture.EncodePng(Device.Screen))!.Texels);
            for (int i = 0; i < previous.Length; i++)
                maxChange = Math.Max(maxChange, Math.Abs(current[i] - previous[i]));
            previous = current;
        }
        Assert.True(previous.Max() > 20, "The image is too dark for a comparison.");
        Assert.InRange(maxChange, 1, 10);
    }

    /// <summary>Returns the average green values of blocks of 16 by 16 pixels.</summary>
    static byte[] Downsample(byte[] texels)
    {
        var sums = new int[Width / 16 * (Height / 16)];
        for (int y = 0; y < Height; y++)
        for (int x = 0; x < Width; x++)
            sums[y / 16 * (Width / 16) + x / 16] += texels[(y * Width + x) * 4 + 1];
        return [.. sums.Select(static sum => (byte)(sum / 256))];
    }
}
