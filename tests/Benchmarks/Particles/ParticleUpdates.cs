/*
 * Measures how fast particle systems update and write their vertices, and what many small ones
 * cost. Run first times one large system with MeasureSystems and sets the plain array loop of
 * MeasureMinimalLoop beside it. It then compares groups of 100 and 1,000 small systems, times
 * whole frames with effects outside the view, and uses PlayAndEnd to see how much memory stays in
 * use. The order matters: the earlier systems are destroyed before the empty frame is timed,
 * because that time is subtracted from the frame with the hidden effects.
 */
using Engine;
using Engine.Particles;

namespace Benchmarks.Particles;

/// <summary>
/// Measures the update of 20,000 particles and the writing of their vertices, compared to a minimal loop for the simplest
/// particles. Also measures many small effects inside and outside the view.
/// </summary>
sealed class ParticleUpdates : Benchmark
{
    const int Count = 20000;
    const int HiddenEffects = 10000;

    public override void Run()
    {
        MainThread.Claim();
        ParticleSystem system = CreateSystem(Count);
        // Four vertices per particle. Small systems overwrite the start of the same array, so it
        // only has to fit the largest system.
        var vertices = new EffectVertex[Count * 4];
        double time = MeasureSystems([system], vertices, out double allocatedBytes);
        Report($"frame time of {Count:N0} particles", time, "ms", 0.3);
        Report("    managed memory", allocatedBytes, "bytes per frame", 0);
        var (vertexTime, _) = Measure(
            () => system.Write(vertices.AsSpan(0, system.particleCount * 4), Vector3.right, Vector3.up),
            50
        );
        Report("    time for the vertices", vertexTime / 1e6, "ms");
        Report("    time of a minimal loop", MeasureMinimalLoop(vertices), "ms");
        // Changed only after the first measurements, so those cover particles with just a force
        // and a shrinking size.
        system.motion.turbulence = 1f;
        system.motion.spin = new(-90f, 90f);
        system.Play();
        Report("    with turbulence and rotation", MeasureSystems([system], vertices, out _), "ms");

        ParticleSystem[] few = [.. Enumerable.Range(0, 100).Select(_ => CreateSystem(20))];
        // Ten times as many effects as in few, so a ratio of 10 below means that the time per
        // effect stays the same.
        ParticleSystem[] many = [.. Enumerable.Range(0, 1000).Select(_ => CreateSystem(20))];
        double fewTime = MeasureSystems(few, vertices, out _);
        double manyTime = MeasureSystems(many, vertices, out _);
        Report("frame time of 100 effects with 20 particles", fewTime, "ms");
        // The goal is above 10 because 1,000 effects do not fit into the first-level cache.
        Report("    1,000 effects, relative to 100", manyTime / fewTime, "x", 12);

        foreach (ParticleSystem particleSystem in (ParticleSystem[])[system, .. few, .. many])
            SceneObject.Destroy(particleSystem.sceneObject);
        // Runs a frame after the destruction, so that its cleanup does not count as part of the
        // empty frame.
        Frame.Run(0.016);
        var (emptyFrameTime, _) = Measure(() => Frame.Run(0.016), 100);
        ParticleSystem[] hidden = [.. Enumerable.Range(0, HiddenEffects).Select(_ => CreateSystem(20))];
        var (frameWithEffects, _) = Measure(() => Frame.Run(0.016), 100);
        Report(
            $"frame time of {HiddenEffects:N0} effects outside the view",
            Math.Max(frameWithEffects - emptyFrameTime, 0) / 1e6,
            "ms",
            0.01
        );
        var (queryTime, _) = Measure(() => hidden.Count(particleSystem => particleSystem.isPlaying), 10);
        Report("    time to read isPlaying", queryTime / HiddenEffects, "ns per effect", 50);

        foreach (ParticleSystem particleSystem in hidden)
            SceneObject.Destroy(particleSystem.sceneObject);
        // A smaller run comes first, so that memory which is allocated once and then kept is not
        // counted as growth.
        PlayAndEnd(1000);
        long initialBytes = GC.GetTotalMemory(forceFullCollection: true);
        PlayAndEnd(HiddenEffects);
        Report(
            $"memory growth after {HiddenEffects:N0} effects",
            GC.GetTotalMemory(forceFullCollection: true) - initialBytes,
            "bytes",
            100000
        );
    }

    static ParticleSystem CreateSystem(int particles)
    {
        ParticleSystem system = new SceneObject("Particles").AddComponent<ParticleSystem>();
        (system.main.lifetime, system.main.maxParticles) = (new(1f, 3f), particles);
        // Emits more than the limit can hold: 20,000 particles give 40,000 per second with
        // lifetimes of 1 to 3 seconds, so maxParticles decides the number of living particles.
        system.emission.rate = particles * 2;
        system.motion.force = new(0f, -9.81f, 0f);
        system.looks.size = AnimationCurve.Linear(0f, 1f, 1f, 0f);
        return system;
    }

    /// <summary>Returns the median time of a frame in milliseconds, with the maximum number of particles.</summary>
    static double MeasureSystems(ParticleSystem[] systems, EffectVertex[] vertices, out double allocatedBytes)
    {
        // Four seconds are longer than the longest lifetime of 3 seconds, so the systems are full
        // and particles already die and respawn when the timing starts.
        foreach (ParticleSystem system in systems)
            system.Simulate(4f);
        var (time, bytes) = Measure(
            () =>
            {
                foreach (ParticleSystem system in systems)
                {
                    // Without a restart, each step continues from the filled state.
                    system.Simulate(0.016f, withChildren: false, restart: false);
                    system.Write(vertices.AsSpan(0, system.particleCount * 4), Vector3.right, Vector3.up);
                }
            },
            50
        );
        allocatedBytes = bytes;
        return time / 1e6;
    }

    static void PlayAndEnd(int count)
    {
        // Works in batches of 100, so a count of 1,000 gives 10 batches and other counts are
        // rounded up. The frame after each batch follows its destruction, so effects do not pile
        // up.
        for (int i = 0; i < count; i += 100)
        {
            ParticleSystem[] systems = [.. Enumerable.Range(0, 100).Select(_ => CreateSystem(20))];
            foreach (ParticleSystem system in systems)
            {
                system.Simulate(1f);
                SceneObject.Destroy(system.sceneObject);
            }
            Frame.Run(0.016);
        }
    }

    static double MeasureMinimalLoop(EffectVertex[] vertices)
    {
        var (positions, velocities, ages) = (new Vector3[Count], new Vector3[Count], new float[Count]);
        var (time, _) = Measure(
            () =>
            {
                for (int i = 0; i < Count; i++)
                {
                    // An age that would pass 2 seconds becomes exactly 0, which the next two lines
                    // take as the sign to restart the particle at the origin with an upward speed
                    // of 5.
                    ages[i] = ages[i] + 0.016f is > 2f ? 0f : ages[i] + 0.016f;
                    velocities[i].y = ages[i] == 0f ? 5f : velocities[i].y - 9.81f * 0.016f;
                    positions[i] = ages[i] == 0f ? default : positions[i] + velocities[i] * 0.016f;
                    // Falls from 1 to 0 over the 2 seconds. At an age of 1 second it is 0.5, so
                    // halfSize is 0.05 and the top byte of the color is 127.
                    float remaining = 1f - ages[i] / 2f,
                        halfSize = remaining * 0.1f;
                    var color = EffectVertex.ToVector128((uint)(255f * remaining) << 24 | 0x40A0FF);
                    for (int vertexIndex = 0; vertexIndex < 4; vertexIndex++)
                    {
                        // The indices 0 to 3 give (0, 0), (1, 0), (0, 1) and (1, 1), which the
                        // next line maps to offsets of minus or plus halfSize.
                        var (right, up) = (vertexIndex % 2, vertexIndex / 2);
                        Vector3 position = positions[i] + new Vector3((right * 2 - 1) * halfSize, (up * 2 - 1) * halfSize, 0f);
                        vertices[i * 4 + vertexIndex] = new(EffectVertex.ToVector128(position), color, right, up);
                    }
                }
            },
            50
        );
        return time / 1e6;
    }
}
