/*
 * Finds the cost of single sky and weather effects by swapping the profile of one Volume and
 * subtracting CPU times. Run loads the sample scene, draws some frames with the sky disabled, then
 * measures the entries of the features table against that initial profile. Two further comparisons
 * follow, for a moving sun and for volumetric fog, each with its own baseline. Measure and Draw do
 * the timing, and AddSky and AddHeightFog return the component they add so that callers can
 * override more of it.
 */
using Engine;
using Engine.Platform;
using Engine.Rendering;
using NimbraRenderer;

namespace Benchmarks.Pipeline;

/// <summary>
/// Measures the CPU time on all cores that sky and weather effects add to a frame of the sample scene, at 1280 x 720 with
/// software rendering. They are compared to a skybox without fog.
/// </summary>
sealed class SkyAndWeather : Benchmark
{
    const int Frames = 15;
    const int FirstFrames = 10;

    /// <summary>
    /// Each delegate receives an empty profile that replaces the initial one, so it must set
    /// everything that its effect needs.
    /// </summary>
    static readonly (string Name, Action<VolumeProfile> Set)[] features =
    [
        ("atmospheric sky", profile => AddSky(profile, capture: false)),
        ("atmospheric sky with sky light", profile => AddSky(profile, capture: true)),
        (
            "scene fog",
            profile =>
            {
                profile.Add<SceneSetting>().isActive.value = true;
                SceneWeather weather = profile.Add<SceneWeather>();
                weather.isActive.value = true;
                weather.fogDepthStart.Override(30f);
            }
        ),
        ("global weather fog", profile => profile.Add<GlobalWeather>().m_IsActive.value = true),
        ("height fog", profile => AddHeightFog(profile)),
    ];

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("sky", 1280, 720, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneManager.LoadScene("Sample");
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json");
        Volume volume = new SceneObject("Weather").AddComponent<Volume>();
        volume.priority = 10f;
        volume.profile = new();
        // AddSky enables the sky, and the second override turns it off again, so the initial
        // profile explicitly holds a disabled sky.
        AddSky(volume.profile, capture: false).Enable.Override(false);
        Draw(FirstFrames);
        VolumeProfile initialProfile = volume.profile;
        foreach (var (name, setFeature) in features)
        {
            // Alternate between both, because the speed of the computer varies.
            double difference = 0.0;
            var featureProfile = new VolumeProfile();
            setFeature(featureProfile);
            for (int round = 0; round < 3; round++)
            {
                volume.profile = featureProfile;
                // Three rounds add the time with the feature and subtract the time without it.
                // With differences of 2, 3 and 4 ms, the sum of 9 is reported as 3 ms. Noise can
                // make the result negative.
                difference += Measure();
                volume.profile = initialProfile;
                difference -= Measure();
            }
            Report($"additional CPU time of {name}", difference / 3, "ms");
        }
        var skyProfile = new VolumeProfile();
        AddSky(skyProfile, capture: true);
        volume.profile = skyProfile;
        double staticTime = Measure();
        // The sky profile stays the same as for staticTime, so only the rotation differs. The sun
        // turns by 0.1 degrees before each frame, including the three that are not timed, and the
        // scene must have a sun.
        double movingTime = Measure(() => SceneLighting.sun!.transform.eulerAngles += new Vector3(0f, 0.1f, 0f));
        Report("additional CPU time if the sun moves", movingTime - staticTime, "ms");

        // Volumetric fog is very slow with software rendering, so measure only a few frames.
        var fogProfile = new VolumeProfile();
        ExponentialHeightFog fog = AddHeightFog(fogProfile);
        volume.profile = fogProfile;
        // The baseline is height fog without the volumetric override. It has to be measured before
        // the next line, which changes the component in the profile that is already active.
        double fogTime = Measure(frames: 3);
        fog.VolumetricFog.Override(true);
        Report("additional CPU time of volumetric fog", Measure(frames: 3) - fogTime, "ms");
    }

    static SkyAtmosphere AddSky(VolumeProfile profile, bool capture)
    {
        SkyAtmosphere sky = profile.Add<SkyAtmosphere>();
        sky.Enable.Override(true);
        sky.CaptureSkylight.Override(capture);
        return sky;
    }

    static ExponentialHeightFog AddHeightFog(VolumeProfile profile)
    {
        ExponentialHeightFog fog = profile.Add<ExponentialHeightFog>();
        fog.Enable.Override(true);
        return fog;
    }

    static double Measure(Action? change = null, int frames = Frames)
    {
        // Three frames are drawn before the clock starts, so that work done only just after a
        // change of profile stays out of the result. They apply the change too, so the timed
        // frames continue a movement that is already under way.
        Draw(3, change);
        TimeSpan start = Environment.CpuUsage.TotalTime;
        Draw(frames, change);
        // CpuUsage covers the threads of the whole process, so the result can exceed the elapsed
        // time: 600 ms of CPU time over 15 frames gives 40 ms, however many cores shared it.
        return (Environment.CpuUsage.TotalTime - start).TotalMilliseconds / frames;
    }

    static void Draw(int count, Action? change = null)
    {
        for (int i = 0; i < count; i++)
        {
            change?.Invoke();
            DrawFrame();
        }
    }
}
