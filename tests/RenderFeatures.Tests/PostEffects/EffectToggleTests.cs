/*
 * Switches post effects on and off and checks the rendered frames. The table pairs a pass name
 * with a function that writes one effect's settings into a volume profile, and both tests draw
 * from it. One test walks the table in order and compares the list of passes with that of a frame
 * without effects. The other lets random switches pile up over 40 frames and looks at pixels of
 * two cameras. A setting shows up only after the next RenderFrame, so reads of passes and pixels
 * follow that call.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Tests that effects can be enabled and disabled in any order, with several cameras and at any resolution.</summary>
public class EffectToggleTests : EffectTest
{
    /// <summary>The name of each effect's pass, and a function that enables or disables the effect.</summary>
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
    /// xUnit creates a new instance for each test case, so both tests start with this sun and a
    /// white box whose front face is at z = 4.
    /// </summary>
    public EffectToggleTests()
    {
        SceneLighting.sun = AddSun(10f, 180f);
        AddUnlitBox(new(0f, 0f, 5f), Vector3.one * 2f, Color.white);
    }

    /// <summary>
    /// The three bloom entries of the table share one component, so the last call wins: enabling
    /// one mode replaces another, and disabling any of them sets the common intensity to 0.
    /// </summary>
    static void SetBloom(VolumeProfile profile, BloomMode mode, bool isEnabled)
    {
        profile.Add<Bloom>().intensity.Override(isEnabled ? 1f : 0f);
        profile.Add<Bloom>().mode.Override(mode);
    }

    [Fact]
    public void DisabledEffectAddsNoPass()
    {
        RenderFrame();
        // Copied into an array because passes.Names is read again after later frames, while this
        // list must keep the state without effects.
        string[] initialPasses = [.. passes.Names];
        foreach (var (pass, setEffect) in effects)
        {
            setEffect(profile, true);
            RenderFrame();
            Assert.Contains(pass, passes.Names);
            // The component stays in the profile with its off value, so the next frame tests that
            // value and not a missing component.
            setEffect(profile, false);
            RenderFrame();
            // Compares order as well as names, so a pass that returns to another position also
            // fails.
            Assert.Equal(initialPasses, passes.Names);
            // Persistent textures are freed in the first frame that does not use them.
            foreach (string texture in (string[])[RTNameConst.TAAHistory, RTNameConst.ColorGrading, RTNameConst.CombineLUT])
                if (passes.Graph!.Resources.HandleExist(texture, ResourceType.Texture))
                    Assert.Null(
                        passes.Graph.Resources.GetRenderTexture(passes.Graph.Resources.GetHandle(texture, ResourceType.Texture))
                    );
        }
    }

    /// <summary>
    /// With any combination of effects, the white box in the center stays bright and the corner stays dark, for both cameras.
    /// Undefined contents are filled with a bright color, to reveal passes that depend on them.
    /// </summary>
    [Fact]
    public void EffectsWorkInAnyCombination()
    {
        RenderTargets.FillUndefined = true;
        var texture = new RenderTexture(96, 64, 24, GraphicsFormat.R8G8B8A8_SRGB);
        Camera second = AddCamera(new(0f, 0f, 1f), new(0f, 0f, 5f));
        second.clearFlags = CameraClearFlags.SolidColor;
        second.backgroundColor = Color.black;
        second.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        second.targetTexture = texture;
        // The fixed seed repeats the same switches in each run, so the iteration number in a
        // message leads back to the same combination.
        var random = new System.Random(5);
        for (int iteration = 0; iteration < 40; iteration++)
        {
            // Runs in iterations 9, 19, 29 and 39. Next(4) yields 0 to 3, so the width is reduced
            // by 0, 16, 32 or 48 and the height by 0, 7, 14 or 21, which includes odd steps.
            if (iteration % 10 == 9)
                Resize(Width - 16 * random.Next(4), Height - 7 * random.Next(4));
            var (_, setEffect) = effects[random.Next(effects.Length)];
            // Next(3) yields 0, 1 or 2, so two of three draws enable the effect and several tend
            // to be active together.
            setEffect(profile, random.Next(3) > 0);
            RenderFrame();
            Color center = ScreenColor(Device.Screen.width / 2, Device.Screen.height / 2);
            Color textureColor = PixelOf(texture, 48, 32);
            string activePasses = string.Join(", ", passes.Names);
            Assert.True(
                center.g > 0.1f,
                $"Iteration {iteration}: The box is too dark ({center}) with the passes {activePasses}."
            );
            Assert.True(
                textureColor.g > 0.1f,
                $"Iteration {iteration}: The box in the texture is too dark ({textureColor}) with the passes {activePasses}."
            );
            // The fill color can be bright enough for the checks above, but a tint separates red
            // from green.
            Assert.True(
                MathF.Abs(center.r - center.g) < 0.15f,
                $"Iteration {iteration}: The box is not white ({center}) with the passes {activePasses}."
            );
            Assert.True(
                ScreenColor(4, 4).g < 0.05f,
                $"Iteration {iteration}: The corner is not black ({ScreenColor(4, 4)}) with the passes {activePasses}."
            );
        }
        RenderTargets.FillUndefined = false;
        second.targetTexture = null;
    }
}
