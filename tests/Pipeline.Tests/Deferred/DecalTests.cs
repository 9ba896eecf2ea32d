/*
 * Renders a red decal box that overlaps a black floor and measures redness on the screen. The
 * constructor builds the scene and registers two render configurations, and each measurement goes
 * through RednessAt, which selects one of them by index, renders a frame and reads a pixel. The
 * tests change the scene or the deferred configuration between measurements, so the order of their
 * statements matters.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Deferred;

public class DecalTests : PipelineTest
{
    readonly NBRPRenderConfig deferred;
    readonly Camera camera;

    public DecalTests()
    {
        deferred = CopyConfiguration("pipeline/Deferred.json");
        asset.m_RendererConfigArray = [config, deferred];
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), Color.black);
        AddBox(default, Vector3.one, default).GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Decal")!)
        {
            color = Color.red,
        };
        AddSun(90f, 0f);
        camera = AddCamera(new(0f, 5f, -0.1f), default);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
    }

    [Fact]
    public void DecalsAppearOnlyWithGBuffer()
    {
        Assert.True(RednessAt(Width / 2, configIndex: 1) > 0.2f);
        // The decal must end within 50 pixels of the center, so it cannot simply tint the whole
        // floor.
        Assert.Equal(0f, RednessAt(Width / 2 + 50, configIndex: 1), 0.05f);
        Assert.Equal(0f, RednessAt(Width / 2, configIndex: 0), 0.05f);

        // Without deferred lighting there is no G-buffer. Decals are then omitted without an error.
        deferred.m_RendererFeatures.Find(static f => f is RenderFeatureDefer)!.Enable = false;
        Assert.Equal(0f, RednessAt(Width / 2, configIndex: 1), 0.05f);
    }

    /// <summary>Decals must not color steep surfaces, for example the skirt of a character inside the decal's box.</summary>
    [Fact]
    public void DecalsSkipSteepSurfaces()
    {
        // The board lies inside the unit-sized decal box around the origin, so only its tilt
        // decides: 30 degrees still receives the decal, 75 degrees does not.
        Transform board = AddBox(new(0f, 0.2f, 0f), new(2f, 0.02f, 1.5f), Color.black).transform;
        board.rotation = Quaternion.Euler(30f, 0f, 0f);
        Assert.True(RednessAt(Width / 2, configIndex: 1) > 0.2f);
        board.rotation = Quaternion.Euler(75f, 0f, 0f);
        Assert.Equal(0f, RednessAt(Width / 2, configIndex: 1), 0.05f);
    }

    float RednessAt(int x, int configIndex)
    {
        camera.GetComponent<NimbraAdditionalCameraData>()!.renderConfigIndex = configIndex;
        RenderFrame();
        Color pixel = PixelOf(Device.Screen, x, Height / 2);
        // Neutral light adds equally to red and green and cancels out, which leaves about 0 on the
        // black floor.
        return pixel.r - pixel.g;
    }
}
