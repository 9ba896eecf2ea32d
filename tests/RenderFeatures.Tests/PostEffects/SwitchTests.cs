/*
 * Turns effects on and off through a volume profile and judges the frames that follow. A table
 * gives the name of a pass and a function that writes one effect's settings. The first test takes
 * the entries one after another and expects the list of passes to return to its first state. The
 * second keeps what earlier rounds have set, changes one random entry per round, and checks pixels
 * on the screen and in the texture of a second camera. Switching has no visible result until
 * RenderFrame has run.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Effects come and go in any order, on several cameras, at any size.</summary>
public class SwitchTests : EffectTest
{
    /// <summary>Each switches one effect on or off.</summary>
    static readonly (string pass, Action<VolumeProfile, bool> set)[] effects =
    [
        ("TAA", (look, on) => look.Add<TAA>().EnableParameter.Override(on)),
        ("SMAA", (look, on) => look.Add<SMAA>().EnableParameter.Override(on)),
        ("GTAO", (look, on) => look.Add<GTAO>().Enable.Override(on)),
        ("Bloom", (look, on) => SetBloom(look, BloomMode.Bloom, on)),
        ("DualKawaseBloom", (look, on) => SetBloom(look, BloomMode.DualKawaseBloom, on)),
        ("Enhanced Bloom", (look, on) => SetBloom(look, BloomMode.EnhancedBloom, on)),
        ("DepthOfField", (look, on) => look.Add<DepthOfField>().mode.Override((DepthOfFieldMode)(on ? 1 : 0))),
        ("MotionBlur", (look, on) => look.Add<MotionBlur>().intensity.Override(on ? 1f : 0f)),
        ("GaussianBlur", (look, on) => look.Add<GaussianBlur>().EnableParameter.Override(on)),
        ("GaussianBlur", (look, on) => look.Add<GaussBlur>().m_IsActive.Override(on)),
        ("DualKawaseBlur", (look, on) => look.Add<DualKawaseBlur>().Enable.Override(on)),
        ("Radial Blur", (look, on) => look.Add<RadialBlur>().BlurRadius.Override(on ? 0.2f : 0f)),
        ("Iris Blur", (look, on) => look.Add<IrisBlur>().BlurRadius.Override(on ? 1f : 0f)),
        ("LightShaftBloom", (look, on) => look.Add<LightShaftBloom>().EnableParameter.Override(on)),
        ("Color Grading", (look, on) => look.Add<ColorAdjustments>().contrast.Override(on ? 10f : 0f)),
        ("CombineLUT", (look, on) => look.Add<CombineLUT>().Enable.Override(on)),
    ];

    /// <summary>
    /// Runs before each test, since xUnit makes a new instance for each. The glowing box is
    /// centered at z = 5, in view of the second camera that is added later at z = 1.
    /// </summary>
    public SwitchTests()
    {
        SceneLighting.sun = AddSun(10f, 180f);
        AddGlow(new(0f, 0f, 5f), Vector3.one * 2f, Color.white);
    }

    /// <summary>
    /// One component holds the mode and the intensity for three table entries. Switching off
    /// "Bloom" therefore also ends "Enhanced Bloom", and switching on another mode replaces the
    /// current one.
    /// </summary>
    static void SetBloom(VolumeProfile look, BloomMode mode, bool on)
    {
        look.Add<Bloom>().intensity.Override(on ? 1f : 0f);
        look.Add<Bloom>().mode.Override(mode);
    }

    [Fact]
    public void OffMeansGone()
    {
        RenderFrame();
        // Taken before any effect is touched and stored as a separate array, to compare with the
        // frames below.
        string[] without = [.. passes.Names];
        foreach (var (pass, set) in effects)
        {
            set(look, true);
            RenderFrame();
            Assert.Contains(pass, passes.Names);
            set(look, false);
            RenderFrame();
            // The effect's component is still in the profile here, only with its off value, and it
            // must not leave a pass or change the order of the others.
            Assert.Equal(without, passes.Names);
            // What lasts is freed with the first frame that has no use for it.
            foreach (string texture in (string[])[RTNameConst.TAAHistory, RTNameConst.ColorGrading, RTNameConst.CombineLUT])
                if (passes.Graph!.Resources.HandleExist(texture, ResourceType.Texture))
                    Assert.Null(
                        passes.Graph.Resources.GetRenderTexture(passes.Graph.Resources.GetHandle(texture, ResourceType.Texture))
                    );
        }
    }

    /// <summary>
    /// Whatever is on: the white box in the middle stays bright, the dark corner dark, on both cameras. What a pass wrongly relies
    /// on is filled with a loud colour.
    /// </summary>
    [Fact]
    public void AllCombinationsGoTogether()
    {
        // Set before the first frame of the loop, so that targets are filled from the first round
        // on.
        RenderTargets.FillUndefined = true;
        var texture = new RenderTexture(96, 64, 24, GraphicsFormat.R8G8B8A8_SRGB);
        Camera second = AddCamera(new(0f, 0f, 1f), new(0f, 0f, 5f));
        second.clearFlags = CameraClearFlags.SolidColor;
        second.backgroundColor = Color.black;
        second.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        // From here on, RenderFrame also draws this camera, into the texture instead of onto the
        // screen.
        second.targetTexture = texture;
        // A fixed seed gives the same rounds each time, so a failure can be repeated by its round
        // number.
        var random = new System.Random(5);
        for (int round = 0; round < 40; round++)
        {
            // The size changes in rounds 9, 19, 29 and 39, with the effects of earlier rounds
            // still on, so targets of the old size must not be used any longer.
            if (round % 10 == 9)
                Resize(Width - 16 * random.Next(4), Height - 7 * random.Next(4));
            var (_, set) = effects[random.Next(effects.Length)];
            set(look, random.Next(3) > 0);
            RenderFrame();
            // Uses the size of the screen itself, because the middle moves when the size changes.
            // The texture keeps its 96 x 64 pixels, so its middle stays at 48, 32.
            Color middle = Seen(Device.Screen.width / 2, Device.Screen.height / 2);
            Color other = PixelOf(texture, 48, 32);
            string on = string.Join(", ", passes.Names);
            Assert.True(middle.g > 0.1f, $"round {round}: the box is {middle} with {on}");
            Assert.True(other.g > 0.1f, $"round {round}: the box in the texture is {other} with {on}");
            // A loud fill color may pass the brightness check, but it makes red and green differ.
            Assert.True(MathF.Abs(middle.r - middle.g) < 0.15f, $"round {round}: the box is {middle} with {on}");
            Assert.True(Seen(4, 4).g < 0.05f, $"round {round}: the corner is {Seen(4, 4)} with {on}");
        }
        RenderTargets.FillUndefined = false;
        // Releases the texture from the camera once the rounds are over.
        second.targetTexture = null;
    }
}
