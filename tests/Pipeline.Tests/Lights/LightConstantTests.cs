using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Lights;

public class LightConstantTests : PipelineTest
{
    static Light Add(LightType type, float intensity)
    {
        Light light = new SceneObject(type.ToString()).AddComponent<Light>();
        light.type = type;
        light.intensity = intensity;
        return light;
    }

    static List<VisibleLight> Visible(params Light[] lights) =>
        [.. lights.Select(light => new VisibleLight { light = light, lightType = light.type })];

    [Fact]
    public void TheMainLightIsTheSunOrElseTheBrightest()
    {
        Light[] lights = [Add(LightType.Point, 9f), Add(LightType.Directional, 1f), Add(LightType.Directional, 2f)];
        Assert.Equal(2, NBRPLightUtils.GetMainLightIndex(Visible(lights)));
        SceneLighting.sun = lights[1];
        Assert.Equal(1, NBRPLightUtils.GetMainLightIndex(Visible(lights)));
        SceneLighting.sun = null;
        Assert.Equal(-1, NBRPLightUtils.GetMainLightIndex(Visible(lights[0], Add(LightType.Directional, 0f))));
    }

    [Fact]
    public void ASpotFadesFromItsInnerAngleToItsOuterOne()
    {
        NBRPLightUtils.GetLightAttenuationAndSpotDirection(
            LightType.Spot,
            10f,
            Matrix4x4.identity,
            90f,
            60f,
            out Vector4 attenuation,
            out Vector4 direction
        );
        float At(float angle) => MathF.Cos(angle * Mathf.Deg2Rad) * attenuation.z + attenuation.w;
        Assert.Equal(0.01f, attenuation.x, 5);
        Assert.Equal(2.7778f, attenuation.y, 4);
        Assert.Equal(new(0f, 0f, -1f, 0f), direction);
        Assert.Equal(1f, At(30f), 4);
        Assert.Equal(0f, At(45f), 4);
    }

    /// <summary>
    /// Objects refer to their lights by index into the shader's light arrays, which do not contain the main light.
    /// </summary>
    [Fact]
    public void LampsLightWhatIsNearThem()
    {
        Camera camera = AddCamera(new(0f, 0f, -10f), default);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.targetTexture = new(64, 64, 24, GraphicsFormat.R16G16B16A16_SFloat);
        AddSun(-90f, 0f);
        AddBox(new(-3f, 0f, 0f), Vector3.one, Color.white);
        AddBox(new(3f, 0f, 0f), Vector3.one, Color.white);
        foreach (var (x, color) in new[] { (-3f, Color.red), (3f, Color.green) })
        {
            Light lamp = Add(LightType.Point, 5f);
            lamp.transform.position = new(x, 0f, -2f);
            lamp.range = 4f;
            lamp.color = color;
        }
        RenderFrame();
        Color left = PixelOf(camera.targetTexture, 15, 32);
        Color right = PixelOf(camera.targetTexture, 48, 32);
        Assert.True(left.r > 0.5f && left.g < 0.2f, $"{left}");
        Assert.True(right.g > 0.5f && right.r < 0.2f, $"{right}");
    }
}
