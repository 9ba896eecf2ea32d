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

    static readonly (string Name, Action<VolumeProfile> Set)[] features =
    [
        ("atmospheric sky", profile => Sky(profile, capture: false)),
        ("atmospheric sky with sky light", profile => Sky(profile, capture: true)),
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
        ("height fog", profile => HeightFog(profile)),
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
        Sky(volume.profile, capture: false).Enable.Override(false);
        Draw(FirstFrames);
        VolumeProfile none = volume.profile;
        foreach (var (name, set) in features)
        {
            // Alternate between both, because the speed of the computer varies.
            double difference = 0.0;
            var with = new VolumeProfile();
            set(with);
            for (int round = 0; round < 3; round++)
            {
                volume.profile = with;
                difference += Measure();
                volume.profile = none;
                difference -= Measure();
            }
            Report($"additional CPU time of {name}", difference / 3, "ms");
        }
        var changing = new VolumeProfile();
        Sky(changing, capture: true);
        volume.profile = changing;
        double still = Measure();
        double moving = Measure(() => SceneLighting.sun!.transform.eulerAngles += new Vector3(0f, 0.1f, 0f));
        Report("additional CPU time if the sun moves", moving - still, "ms");

        // Volumetric fog is very slow with software rendering, so measure only a few frames.
        var lit = new VolumeProfile();
        ExponentialHeightFog fog = HeightFog(lit);
        volume.profile = lit;
        double plain = Measure(frames: 3);
        fog.VolumetricFog.Override(true);
        Report("additional CPU time of volumetric fog", Measure(frames: 3) - plain, "ms");
    }

    static SkyAtmosphere Sky(VolumeProfile profile, bool capture)
    {
        SkyAtmosphere sky = profile.Add<SkyAtmosphere>();
        sky.Enable.Override(true);
        sky.CaptureSkylight.Override(capture);
        return sky;
    }

    static ExponentialHeightFog HeightFog(VolumeProfile profile)
    {
        ExponentialHeightFog fog = profile.Add<ExponentialHeightFog>();
        fog.Enable.Override(true);
        return fog;
    }

    static double Measure(Action? change = null, int frames = Frames)
    {
        Draw(3, change);
        TimeSpan start = Environment.CpuUsage.TotalTime;
        Draw(frames, change);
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
