/*
 * Measures particle systems in one large effect, in many small ones and outside the view, and then
 * the memory that remains after effects have been destroyed. Make creates systems that stay at
 * their particle limit, MeasureSystems steps them and writes their vertices, and PlainLoop does
 * similar work on bare arrays for comparison. The order in Run matters: the systems of the first
 * cases are destroyed before frames are timed, because those frames must differ only by the hidden
 * effects.
 */
using Engine;
using Engine.Particles;

namespace Benchmarks.Particles;

/// <summary>
/// Measures the update of 20,000 particles and the writing of their vertices, compared to a minimal loop for the simplest
/// particles. Also measures many small effects inside and outside the view.
/// </summary>
sealed class LiveParticles : Benchmark
{
    const int Count = 20000;
    const int Unseen = 10000;

    public override void Run()
    {
        MainThread.Claim();
        ParticleSystem one = Make(Count);
        // Four vertices per particle, enough for the largest system. Each system writes from the
        // start of the array, so the small ones reuse the same 80 vertices.
        var corners = new EffectVertex[Count * 4];
        double time = MeasureSystems([one], corners, out double garbage);
        Report($"frame time of {Count:N0} particles", time, "ms", 0.3);
        Report("    managed memory", garbage, "bytes per frame", 0);
        var (writing, _) = Measure(() => one.Write(corners.AsSpan(0, one.particleCount * 4), Vector3.right, Vector3.up), 50);
        Report("    time for the vertices", writing / 1e6, "ms");
        Report("    time of a minimal loop", PlainLoop(corners), "ms");
        // Switched on only after the simple case, so that the difference between the two times is
        // the cost of both features.
        one.motion.turbulence = 1f;
        one.motion.spin = new(-90f, 90f);
        one.Play();
        Report("    with turbulence and rotation", MeasureSystems([one], corners, out _), "ms");

        ParticleSystem[] few = [.. Enumerable.Range(0, 100).Select(_ => Make(20))];
        ParticleSystem[] many = [.. Enumerable.Range(0, 1000).Select(_ => Make(20))];
        double fewTime = MeasureSystems(few, corners, out _);
        double manyTime = MeasureSystems(many, corners, out _);
        Report("frame time of 100 effects with 20 particles", fewTime, "ms");
        // The goal is above 10 because 1,000 effects do not fit into the first-level cache.
        Report("    1,000 effects, relative to 100", manyTime / fewTime, "x", 12);

        foreach (ParticleSystem system in (ParticleSystem[])[one, .. few, .. many])
            SceneObject.Destroy(system.sceneObject);
        // An unmeasured frame, so that cleanup after the destroyed systems does not count towards
        // the empty frame.
        Frame.Run(0.016);
        var (empty, _) = Measure(() => Frame.Run(0.016), 100);
        ParticleSystem[] hidden = [.. Enumerable.Range(0, Unseen).Select(_ => Make(20))];
        var (full, _) = Measure(() => Frame.Run(0.016), 100);
        // Noise can make the empty frame the slower one, so the difference is cut off at 0. With
        // 52,000 and 50,000 ns the result is 0.002 ms.
        Report($"frame time of {Unseen:N0} effects outside the view", Math.Max(full - empty, 0) / 1e6, "ms", 0.01);
        var (asked, _) = Measure(() => hidden.Count(system => system.isPlaying), 10);
        Report("    time to read isPlaying", asked / Unseen, "ns per effect", 50);

        foreach (ParticleSystem system in hidden)
            SceneObject.Destroy(system.sceneObject);
        // A first run before the baseline, so that memory allocated once and kept for reuse does
        // not count as growth.
        PlayAndEnd(1000);
        // Both readings force a collection, so garbage that merely has not been collected yet is
        // not counted.
        long before = GC.GetTotalMemory(forceFullCollection: true);
        PlayAndEnd(Unseen);
        Report(
            $"memory growth after {Unseen:N0} effects",
            GC.GetTotalMemory(forceFullCollection: true) - before,
            "bytes",
            100000
        );
    }

    static ParticleSystem Make(int particles)
    {
        ParticleSystem system = new SceneObject("Particles").AddComponent<ParticleSystem>();
        (system.main.lifetime, system.main.maxParticles) = (new(1f, 3f), particles);
        // Even with the shortest lifetime of 1 s, this rate would sustain twice the maximum, so
        // the limit determines the number of particles.
        system.emission.rate = particles * 2;
        system.motion.force = new(0f, -9.81f, 0f);
        system.looks.size = AnimationCurve.Linear(0f, 1f, 1f, 0f);
        return system;
    }

    /// <summary>Returns the median time of a frame in milliseconds, with the maximum number of particles.</summary>
    static double MeasureSystems(ParticleSystem[] systems, EffectVertex[] corners, out double garbage)
    {
        // Four seconds exceed the longest lifetime of 3 s, so the systems are full and particles
        // already end and start in a steady mix.
        foreach (ParticleSystem system in systems)
            system.Simulate(4f);
        var (time, bytes) = Measure(
            () =>
            {
                foreach (ParticleSystem system in systems)
                {
                    // Continues from the previous step; a restart would measure a nearly empty
                    // system.
                    system.Simulate(0.016f, withChildren: false, restart: false);
                    system.Write(corners.AsSpan(0, system.particleCount * 4), Vector3.right, Vector3.up);
                }
            },
            50
        );
        garbage = bytes;
        return time / 1e6;
    }

    static void PlayAndEnd(int count)
    {
        // Works in groups of 100, so a count of 150 would create 200 effects.
        for (int i = 0; i < count; i += 100)
        {
            ParticleSystem[] systems = [.. Enumerable.Range(0, 100).Select(_ => Make(20))];
            foreach (ParticleSystem system in systems)
            {
                // The effects are simulated first, so that they own live particles when they are
                // destroyed.
                system.Simulate(1f);
                SceneObject.Destroy(system.sceneObject);
            }
            // Lets the engine process the destroyed group before the next one is created.
            Frame.Run(0.016);
        }
    }

    static double PlainLoop(EffectVertex[] corners)
    {
        var (places, speeds, ages) = (new Vector3[Count], new Vector3[Count], new float[Count]);
        var (time, _) = Measure(
            () =>
            {
                for (int i = 0; i < Count; i++)
                {
                    // An age of 0 marks a rebirth: the next two lines then reset the speed and the
                    // place. All particles age in step and live 2 s, the middle of the range in
                    // Make.
                    ages[i] = ages[i] + 0.016f is > 2f ? 0f : ages[i] + 0.016f;
                    speeds[i].y = ages[i] == 0f ? 5f : speeds[i].y - 9.81f * 0.016f;
                    places[i] = ages[i] == 0f ? default : places[i] + speeds[i] * 0.016f;
                    // The remaining life shrinks the particle and fades it: at an age of 0.5 s it
                    // is 0.75, which gives a half size of 0.075 and an alpha of 191.
                    float left = 1f - ages[i] / 2f,
                        half = left * 0.1f;
                    var color = EffectVertex.Wide((uint)(255f * left) << 24 | 0x40A0FF);
                    for (int corner = 0; corner < 4; corner++)
                    {
                        // Corners 0 to 3 become (0, 0), (1, 0), (0, 1) and (1, 1). They serve as
                        // texture coordinates and, mapped to -1 and 1, as offsets from the center.
                        var (right, up) = (corner % 2, corner / 2);
                        Vector3 place = places[i] + new Vector3((right * 2 - 1) * half, (up * 2 - 1) * half, 0f);
                        corners[i * 4 + corner] = new(EffectVertex.Wide(place), color, right, up);
                    }
                }
            },
            50
        );
        return time / 1e6;
    }
}
