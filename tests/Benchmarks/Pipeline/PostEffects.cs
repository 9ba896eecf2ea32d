/*
 * Measures what post-processing costs by swapping the profile of the sample scene's volume. Run
 * first alternates between the sample's own profile and an empty one to get a stable baseline. It
 * then goes through the effects table, gives each entry a new profile and reports the time and
 * passes beyond that baseline. Measure relies on the pass list, which has to be among the renderer
 * features before the frames are drawn.
 */
using Engine;
using Engine.Platform;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// Measures the CPU time on all cores and the number of passes that each post-processing effect adds to a frame of the sample
/// scene, at 1280 x 720 with software rendering.
/// </summary>
sealed class PostEffects : Benchmark
{
    const int Frames = 15;
    const int FirstFrames = 8;
    const int Rounds = 3;

    /// <summary>
    /// Each action gets an empty profile and has to add its effect and switch it on. The name only
    /// appears in the report.
    /// </summary>
    static readonly (string name, Action<VolumeProfile> set)[] effects =
    [
        ("temporal antialiasing (TAA)", profile => profile.Add<TAA>().EnableParameter.Override(true)),
        ("morphological antialiasing (SMAA)", profile => profile.Add<SMAA>().EnableParameter.Override(true)),
        ("ambient occlusion", profile => profile.Add<GTAO>().Enable.Override(true)),
        ("bloom", profile => SetBloom(profile, BloomMode.Bloom)),
        ("dual Kawase bloom", profile => SetBloom(profile, BloomMode.DualKawaseBloom)),
        ("enhanced bloom", profile => SetBloom(profile, BloomMode.EnhancedBloom)),
        (
            "lens flares and enhanced bloom",
            profile =>
            {
                SetBloom(profile, BloomMode.EnhancedBloom);
                profile.Add<LensFlares>().Enable.Override(true);
            }
        ),
        ("color grading", profile => profile.Add<ColorAdjustments>().contrast.Override(5f)),
        ("depth of field", profile => profile.Add<DepthOfField>().mode.Override(DepthOfFieldMode.Bokeh)),
        ("motion blur", profile => profile.Add<MotionBlur>().intensity.Override(1f)),
        ("Gaussian blur", profile => profile.Add<GaussianBlur>().EnableParameter.Override(true)),
        ("dual Kawase blur", profile => profile.Add<DualKawaseBlur>().Enable.Override(true)),
        ("planar reflections", profile => profile.Add<SSPR>().Enable.Override(true)),
        ("light shafts", profile => profile.Add<LightShaftBloom>().EnableParameter.Override(true)),
    ];

    /// <summary>
    /// Registered as a renderer feature in Run. Measure reads the number of its names after the
    /// last frame.
    /// </summary>
    readonly PassList passes = new();

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("effects", 1280, 720, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneManager.LoadScene("Sample");
        var asset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json")!;
        asset.renderConfig!.m_RendererFeatures.Add(passes);
        GraphicsSettings.renderPipelineAsset = asset;
        Volume volume = SceneObject.Find("Look")!.GetComponent<Volume>()!;
        // Kept because the volume's profile is replaced below. The last line of Run puts it back.
        VolumeProfile sampleProfile = volume.profile;
        // Draws some frames before the first measurement, so that loading and other first-time
        // work does not count against the sample's effects.
        Draw(FirstFrames);
        // Alternate between both, because the speed of the computer varies.
        var (timeWithEffects, timeWithoutEffects, initialPasses) = (0.0, 0.0, 0);
        for (int round = 0; round < Rounds; round++)
        {
            volume.profile = sampleProfile;
            // Adds a third of each round's time, so the sum after 3 rounds is already the average.
            timeWithEffects += Measure().milliseconds / Rounds;
            volume.profile = new();
            (double time, initialPasses) = Measure();
            // The time is averaged over the rounds, while initialPasses keeps the count of the
            // last round.
            timeWithoutEffects += time / Rounds;
        }
        Report(
            "CPU time of a frame with all effects of the sample, relative to none",
            timeWithEffects / timeWithoutEffects,
            "x",
            1.5
        );
        foreach (var (name, setEffect) in effects)
        {
            // A new profile for each entry keeps the effects from adding up, so a difference
            // belongs to one entry alone.
            volume.profile = new();
            setEffect(volume.profile);
            // The count includes the passes of a frame without effects, so 12 passes against an
            // initial 10 are reported as 2.
            var (time, count) = Measure();
            Report($"additional CPU time of {name}, {count - initialPasses} passes", time - timeWithoutEffects, "ms");
        }
        volume.profile = sampleProfile;
    }

    /// <summary>
    /// Sets the same intensity for each mode, so the bloom entries differ only in their mode.
    /// </summary>
    static void SetBloom(VolumeProfile profile, BloomMode mode)
    {
        profile.Add<Bloom>().intensity.Override(1f);
        profile.Add<Bloom>().mode.Override(mode);
    }

    (double milliseconds, int passes) Measure()
    {
        // Three untimed frames follow each change of the profile, so that the setup of a new
        // effect is not averaged into the result.
        Draw(3);
        TimeSpan start = Environment.CpuUsage.TotalTime;
        Draw(Frames);
        // Divides the CPU time of all threads by the 15 timed frames, so 300 ms in total give 20
        // ms per frame. This can exceed the elapsed time when several cores draw.
        return ((Environment.CpuUsage.TotalTime - start).TotalMilliseconds / Frames, passes.Names.Count);
    }

    static void Draw(int count)
    {
        for (int i = 0; i < count; i++)
            DrawFrame();
    }
}
