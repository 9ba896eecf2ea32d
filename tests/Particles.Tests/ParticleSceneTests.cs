/*
 * Renders one particle with the whole pipeline into a small offscreen target and judges the result
 * by the color of the center pixel. The constructor runs before each test case and sets up black
 * ambient light, a camera at the origin looking along positive z, and the particle material. A
 * test then changes that material, places other objects, calls AddParticle, and reads the pixel
 * with RenderCenterPixel. Because the background and ambient light are black, any brightness comes
 * from what the test itself added.
 */
using Engine;
using Engine.Rendering;
using PipelineTests;

namespace ParticleTests;

/// <summary>
/// Tests particles among other objects in the full render pipeline, with one large white particle in front of the camera.
/// </summary>
public class ParticleSceneTests : PipelineTest
{
    readonly Material material;

    public ParticleSceneTests()
    {
        material = new(Shader.Find("Effects/Particles")!);
        SceneLighting.ambientLight = SceneLighting.ambientEquatorColor = SceneLighting.ambientGroundColor = Color.black;
        Camera camera = AddCamera(default, Vector3.forward);
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, Color.black);
        camera.targetTexture = new(64, 64, 0, GraphicsFormat.R16G16B16A16_SFloat);
    }

    /// <summary>
    /// The rate is zero and a single burst of one particle happens at time 0, so exactly one
    /// particle exists. Its size of 4 covers the center pixel at the distances used here.
    /// </summary>
    ParticleSystem AddParticle(float distance, string layer = "Effects")
    {
        var smokeObject = new SceneObject("Smoke") { layer = LayerMask.NameToLayer(layer) };
        smokeObject.transform.position = new(0f, 0f, distance);
        smokeObject.AddComponent<ParticleRenderer>().sharedMaterial = material;
        ParticleSystem system = smokeObject.AddComponent<ParticleSystem>();
        (system.main.startSize, system.shape.kind) = (4f, ParticleShapeKind.Box);
        // A box without extent makes the particle start exactly at the position of the object, so
        // the distance argument is also the particle's distance.
        system.shape.box = default;
        (system.emission.rate, system.emission.bursts) = (0f, [new(0f, 1)]);
        return system;
    }

    static Color RenderCenterPixel()
    {
        // The frame must be rendered before the pixel is read. Index 0 is the camera from the
        // constructor, so a test that adds a camera must keep that one first.
        RenderFrame();
        return PixelOf(Camera.allCameras[0].targetTexture!, 32, 32);
    }

    [Theory]
    [InlineData(8f, "Effects", 1f)]
    [InlineData(9.75f, "Effects", 0.25f)]
    [InlineData(9.75f, "Default", 1f)] // soft particles need the depth of the objects behind them, which this layer does not have
    public void SoftParticlesFadeNearGeometry(float distance, string layer, float expectedBrightness)
    {
        material.SetFloat("_Glow", 1f);
        material.SetFloat("_SoftDistance", 1f);
        // The box is 10 deep around z = 15, so its front is at z = 10. A particle at 9.75 is 0.25
        // in front of it, which gives a quarter of the brightness with a soft distance of 1. At 8
        // the gap of 2 exceeds the soft distance, so nothing fades.
        AddBox(new(0f, 0f, 15f), Vector3.one * 10f, Color.black);
        AddParticle(distance, layer);
        Assert.Equal(expectedBrightness, RenderCenterPixel().r, 0.05f);
    }

    [Fact]
    public void ParticlesReceiveLocalLight()
    {
        AddParticle(6f);
        Light light = new SceneObject("Light").AddComponent<Light>();
        (light.type, light.range, light.intensity, light.color) = (LightType.Point, 5f, 4f, Color.green);
        // The light is 2 away from the particle and has a range of 5. At z = -8 it is 14 away, so
        // the green must vanish.
        light.transform.position = new(0f, 0f, 4f);
        Assert.True(RenderCenterPixel() is { g: > 0.1f, r: < 0.01f });
        light.transform.position = new(0f, 0f, -8f);
        Assert.True(RenderCenterPixel().g < 0.01f);
    }

    [Theory]
    [InlineData(5f, 1f, 0f)]
    [InlineData(7f, 0.5f, 0.5f)]
    public void ParticlesAreSortedWithGlassByObjectPosition(float distance, float expectedRed, float expectedGreen)
    {
        material.SetFloat("_Glow", 1f);
        material.color = Color.red;
        // The glass pane is at z = 6. A particle at 5 is drawn over it and stays purely red, while
        // one at 7 is covered by glass with an alpha of 0.5, which leaves half red and half green.
        SceneObject pane = AddBox(new(0f, 0f, 6f), new(4f, 4f, 0.01f), Color.white);
        Material glass = new(Shader.Find("Objects/Unlit")!) { color = new(0f, 1f, 0f, 0.5f), renderQueue = 3000 };
        (string, float)[] values = [("_SrcBlend", 5f), ("_DstBlend", 10f), ("_ZWrite", 0f)];
        foreach (var (name, value) in values)
            glass.SetFloat(name, value);
        pane.GetComponent<MeshRenderer>()!.sharedMaterial = glass;
        // The particles will fly far away, so the center of their bounds does not determine the order.
        AddParticle(distance).main.startSpeed = distance < 6f ? 40f : -1f;
        Color color = RenderCenterPixel();
        Assert.Equal(expectedRed, color.r, 0.02f);
        Assert.Equal(expectedGreen, color.g, 0.02f);
    }
}
