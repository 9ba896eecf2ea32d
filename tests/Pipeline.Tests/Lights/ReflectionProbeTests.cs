/*
 * Tests when reflection probes update their cubemaps and how objects choose and blend them. The
 * first two tests interrupt an update that is spread over several frames, once by disabling the
 * probe and once by a new request, and then render enough frames for a whole cubemap. The last
 * test captures two skyboxes of known colors in probes and identifies the sampled face by the
 * color of one mirror pixel.
 */
using Engine;
using Engine.Rendering;

namespace PipelineTests.Lights;

public class ReflectionProbeTests : PipelineTest
{
    /// <summary>A probe renders one face of its cubemap per frame.</summary>
    [Fact]
    public void ReenabledProbeCompletesItsCubemap()
    {
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        RenderFrame();
        RenderFrame();
        // After two frames the cubemap is still incomplete, so the probe is disabled in the middle
        // of its update.
        probe.sceneObject.SetActive(false);
        RenderFrame();
        probe.sceneObject.SetActive(true);
        // Eight frames are enough for all six faces, even if the update starts again from the
        // first one.
        for (int i = 0; i < 8; i++)
            RenderFrame();
        Assert.Equal(16, probe.texture?.width);
    }

    [Fact]
    public void RequestedUpdateReplacesUnfinishedOne()
    {
        SceneLighting.skybox = CreateSkybox(Color.red);
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        // Three frames leave an update with the red sky half done. The request below must not
        // continue it.
        for (int i = 0; i < 3; i++)
            RenderFrame();
        SceneLighting.skybox = CreateSkybox(Color.blue);
        probe.RenderProbe();
        for (int i = 0; i < 8; i++)
            RenderFrame();
        Assert.True(PixelOf(probe.texture!, 8, 8).b > 0.9f);
    }

    /// <summary>
    /// A mirror in the corner of a room with one green wall. The reflected ray hits the green wall, but without box
    /// projection the wall next to it is sampled.
    /// </summary>
    /// <param name="heightInRoom">The height of the mirror above the floor of the room.</param>
    [Theory]
    [InlineData(5f, false, false, 1f, 0f, 0f)]
    [InlineData(5f, false, true, 0f, 1f, 0f)]
    [InlineData(-1f, true, true, 0f, 0f, 1f)]
    [InlineData(0.5f, true, false, 0.5f, 0f, 0.5f)]
    public void ObjectsInProbeBoxReflectItsCubemap(
        float heightInRoom,
        bool isBlended,
        bool usesBoxProjection,
        float red,
        float green,
        float blue
    )
    {
        (config.m_ReflectionProbeBlending, config.m_ReflectionProbeBoxProjection) = (isBlended, usesBoxProjection);
        // Without ambient light, the color of the mirror comes from the reflections.
        SceneLighting.ambientProbe = default;
        Cubemap roomCubemap = CreateCubemap(Color.red);
        roomCubemap.SetPixels([Color.green], CubemapFace.PositiveX);
        // The probe stays at the origin and its box is shifted instead, so that it spans from
        // -heightInRoom to 10 - heightInRoom vertically. At -1 the mirror is below the box and
        // only blue is expected. At 0.5 it is just inside, where blending gives equal parts of red
        // and blue.
        ReflectionProbe roomProbe = AddProbe(roomCubemap);
        (roomProbe.size, roomProbe.center) = (Vector3.one * 10f, Vector3.up * (5f - heightInRoom));
        AddProbe(CreateCubemap(Color.blue));

        SceneObject mirror = AddBox(new(4.5f, 0f, -0.5f), new(1f, 0.2f, 1f), Color.white);
        Material mirrorMaterial = mirror.GetComponent<Renderer>()!.sharedMaterial!;
        // A fully metallic surface has no diffuse color, and full smoothness keeps the reflection
        // sharp.
        mirrorMaterial.SetFloat("_Metallic", 1f);
        mirrorMaterial.SetFloat("_Smoothness", 1f);
        // The view ray (0.6, 0, -2) hits the front of the mirror at (4.5, 0, 0) and leaves as
        // (0.6, 0, 2). It meets the green wall at x = 5 after 0.5 units to the side. Its direction
        // alone points mostly to +Z, which is a red face.
        AddCamera(new(3.9f, 0f, 2f), new(4.5f, 0f, 0f)).clearFlags = CameraClearFlags.SolidColor;
        RenderFrame();
        // The fractions have to be compared in linear space, as an even blend is not 0.5 in the
        // encoded screen color.
        Color pixel = PixelOf(Device.Screen, Width / 2, Height / 2).linear;
        Assert.Equal((red, green, blue), (RoundedFraction(pixel.r), RoundedFraction(pixel.g), RoundedFraction(pixel.b)));

        // Divides by the sum to cancel the brightness, then rounds to the nearest half: 0.47
        // becomes 0.94, then 1, then 0.5.
        float RoundedFraction(float channel) => MathF.Round(channel / (pixel.r + pixel.g + pixel.b) * 2f) / 2f;
    }

    /// <summary>
    /// Gives the probe a known cubemap by using it as the sky during the capture. The second call
    /// replaces the sky before any frame is rendered, so the test relies on RenderProbe capturing
    /// the sky that is set when it is called. The last sky remains set afterwards.
    /// </summary>
    static ReflectionProbe AddProbe(Cubemap cubemap)
    {
        SceneLighting.skybox = new(Shader.Find("Sky/Cube")!);
        SceneLighting.skybox.SetTexture("_Tex", cubemap);
        ReflectionProbe probe = new SceneObject("Probe").AddComponent<ReflectionProbe>();
        probe.resolution = 16;
        probe.RenderProbe();
        return probe;
    }
}
