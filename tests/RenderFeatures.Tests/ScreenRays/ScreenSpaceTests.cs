/*
 * Compares the color of a floor before and after a screen-space effect is enabled. The constructor
 * builds the scene and switches the camera to the deferred configuration, and RenderFloorColors()
 * samples two points of the floor in the same row. The point in front of the red board must gain
 * red, while the point beside it serves as a control and must keep its brightness.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.ScreenRays;

/// <summary>
/// Tests screen-space reflections and screen-space global illumination, with a red board that stands on a floor.
/// </summary>
public class ScreenSpaceTests : EffectTest
{
    /// <summary>
    /// Kept so that a test can make the floor smooth and metallic after the scene is built.
    /// </summary>
    readonly Material floor;

    public ScreenSpaceTests()
    {
        SceneLighting.ambientProbe = default;
        asset.m_RendererConfigArray = [config, CopyConfiguration("pipeline/Deferred.json")];
        // Selects the second entry of the array above, the deferred configuration.
        camera.GetComponent<NimbraAdditionalCameraData>()!.renderConfigIndex = 1;
        camera.transform.position = new(0f, 2f, 0f);
        camera.transform.LookAt(new(0f, 0f, 8f));
        floor = AddBox(new(0f, -0.5f, 10f), new(40f, 1f, 40f), Color.gray).GetComponent<Renderer>()!.sharedMaterial!;
        // The board spans y from 0 to 4 and stands directly on the floor, whose top is at y = 0.
        AddBox(new(0f, 2f, 10f), new(6f, 4f, 0.5f), Color.red);
        AddSun(30f, 0f);
    }

    /// <summary>
    /// Returns the color of the floor in front of the board, where the floor can reflect the board, and next to the board.
    /// </summary>
    static (Color Before, Color Beside) RenderFloorColors()
    {
        // Renders several frames, so that results that build up over time can settle before the
        // colors are read.
        for (int i = 0; i < 8; i++)
            RenderFrame();
        return (ScreenColor(Width / 2, Height / 2 - 10), ScreenColor(12, Height / 2 - 10));
    }

    [Theory]
    [InlineData(SSRQuality.Full, NBRPRenderTargetFormat.RGBA16f)]
    [InlineData(SSRQuality.Half, NBRPRenderTargetFormat.R11G11B10)]
    public void SmoothFloorReflectsBoard(SSRQuality quality, NBRPRenderTargetFormat format)
    {
        asset.m_RendererConfigArray[1]!.m_RenderFormat = format;
        SceneLighting.ambientLight = Color.gray;
        floor.SetFloat("_Smoothness", 0.95f);
        // A metal has almost no diffuse color, so the floor mainly shows what it reflects.
        floor.SetFloat("_Metallic", 1f);
        var (initialColor, beside) = RenderFloorColors();
        SSR settings = profile.Add<SSR>();
        settings.Enable.Override(true);
        settings.ResolveQuality.Override(quality);
        var (reflectedColor, besideAfter) = RenderFloorColors();
        // Red minus green measures the tint, so a floor that merely becomes brighter in gray does
        // not pass.
        Assert.True(
            reflectedColor.r - reflectedColor.g > initialColor.r - initialColor.g + 0.05f,
            $"The floor does not reflect the red board: its color changed from {initialColor} to {reflectedColor}."
        );
        Assert.Equal(beside.g, besideAfter.g, 0.01f);

        // With a small weight of the volume, the effect is weak.
        SceneObject.Find("Volume")!.GetComponent<Volume>()!.weight = 0.01f;
        var (weakColor, _) = RenderFloorColors();
        Assert.Equal(initialColor.r, weakColor.r, 0.01f);
        Assert.Equal(initialColor.g, weakColor.g, 0.01f);
    }

    [Fact]
    public void LitBoardIlluminatesFloor()
    {
        // Has to be measured before the effect is added, as the reference for both assertions.
        var (initialColor, beside) = RenderFloorColors();
        profile.Add<SSGI>().Enable.Override(true);
        var (litColor, besideAfter) = RenderFloorColors();
        Assert.True(
            litColor.r - litColor.g > initialColor.r - initialColor.g + 0.01f,
            $"The red board does not light the floor: its color changed from {initialColor} to {litColor}."
        );
        Assert.Equal(beside.g, besideAfter.g, 0.01f);
    }
}
