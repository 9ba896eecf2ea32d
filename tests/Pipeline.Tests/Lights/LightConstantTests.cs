/*
 * Checks what the pipeline derives from a scene's lights: which one is the main light, which
 * constants describe a spot light, and which lights reach which object. The first two tests call
 * NBRPLightUtils directly and render nothing. The last one renders a frame and reads pixels,
 * because a wrong light index only shows up in the shaded color.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Lights;

public class LightConstantTests : PipelineTest
{
    static Light AddLight(LightType type, float intensity)
    {
        Light light = new SceneObject(type.ToString()).AddComponent<Light>();
        light.type = type;
        light.intensity = intensity;
        return light;
    }

    /// <summary>
    /// Fills in only the light and its type, so the main light has to be chosen from these two
    /// fields and SceneLighting.sun.
    /// </summary>
    static List<VisibleLight> ToVisibleLights(params Light[] lights) =>
        [.. lights.Select(light => new VisibleLight { light = light, lightType = light.type })];

    [Fact]
    public void MainLightIsSunOrBrightestDirectional()
    {
        Light[] lights =
        [
            AddLight(LightType.Point, 9f),
            AddLight(LightType.Directional, 1f),
            AddLight(LightType.Directional, 2f),
        ];
        // The point light is the strongest at 9 but does not qualify, so the directional light
        // with intensity 2 wins at index 2.
        Assert.Equal(2, NBRPLightUtils.GetMainLightIndex(ToVisibleLights(lights)));
        // The assigned sun takes precedence over the brighter directional light at index 2.
        SceneLighting.sun = lights[1];
        Assert.Equal(1, NBRPLightUtils.GetMainLightIndex(ToVisibleLights(lights)));
        SceneLighting.sun = null;
        // Without a sun, a directional light with intensity 0 does not count, which leaves no
        // candidate and gives -1.
        Assert.Equal(-1, NBRPLightUtils.GetMainLightIndex(ToVisibleLights(lights[0], AddLight(LightType.Directional, 0f))));
    }

    [Fact]
    public void SpotLightFadesBetweenInnerAndOuterAngle()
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
        // The fade is linear in the cosine of the angle to the axis. The angles passed above are
        // full cone angles, so the fade runs from 30 to 45 degrees: z is 1 / (0.8660 - 0.7071),
        // about 6.29, and w is -0.7071 * 6.29, about -4.45.
        float AttenuationAt(float angle) => MathF.Cos(angle * Mathf.Deg2Rad) * attenuation.z + attenuation.w;
        Assert.Equal(0.01f, attenuation.x, 5);
        Assert.Equal(2.7778f, attenuation.y, 4);
        // The identity matrix faces +Z, so the stored vector points backwards, against the
        // direction of the light.
        Assert.Equal(new(0f, 0f, -1f, 0f), direction);
        Assert.Equal(1f, AttenuationAt(30f), 4);
        Assert.Equal(0f, AttenuationAt(45f), 4);
    }

    /// <summary>
    /// Objects refer to their lights by index into the shader's light arrays, which do not contain the main light.
    /// </summary>
    [Fact]
    public void PointLightsAffectOnlyNearbyObjects()
    {
        Camera camera = AddCamera(new(0f, 0f, -10f), default);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.targetTexture = new(64, 64, 24, GraphicsFormat.R16G16B16A16_SFloat);
        // This sun shines straight up, parallel to the visible front faces. It is there to be the
        // main light, which the light arrays leave out.
        AddSun(-90f, 0f);
        AddBox(new(-3f, 0f, 0f), Vector3.one, Color.white);
        AddBox(new(3f, 0f, 0f), Vector3.one, Color.white);
        foreach (var (x, color) in new[] { (-3f, Color.red), (3f, Color.green) })
        {
            Light light = AddLight(LightType.Point, 5f);
            light.transform.position = new(x, 0f, -2f);
            // Each light is 1.5 units from the front of its own box and at least 5.5 units from
            // the other box, so a range of 4 reaches just one of them.
            light.range = 4f;
            light.color = color;
        }
        RenderFrame();
        Color left = PixelOf(camera.targetTexture, 15, 32);
        Color right = PixelOf(camera.targetTexture, 48, 32);
        Assert.True(left.r > 0.5f && left.g < 0.2f, $"{left}");
        Assert.True(right.g > 0.5f && right.r < 0.2f, $"{right}");
    }
}
