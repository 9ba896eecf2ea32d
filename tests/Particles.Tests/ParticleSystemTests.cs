/*
 * Runs particle systems without a camera and checks their state flags and particle counts. Time
 * advances either through engine frames with RunFrames, which moves all playing systems, or
 * through Simulate, which moves one system to a chosen time and leaves it paused. CreateSystem
 * gives every system a duration of 1 s and a lifetime of 0.5 s, so one that does not loop is
 * finished after 1.5 s. Most times and counts in the tests follow from these two values.
 */
using Engine;
using EngineTests;

namespace ParticleTests;

/// <summary>Tests the simulation of particle systems without rendering, as for systems that no camera sees.</summary>
public class ParticleSystemTests : EngineTest
{
    /// <summary>
    /// The configure callback runs after the defaults are set and before any frame, so it can
    /// override them. The emission rate is left at the component's own default, so tests that need
    /// exact counts set it.
    /// </summary>
    static ParticleSystem CreateSystem(bool loop = false, Action<ParticleSystem>? configure = null, Transform? parent = null)
    {
        var sceneObject = new SceneObject("Particles");
        sceneObject.transform.SetParent(parent);
        ParticleSystem system = sceneObject.AddComponent<ParticleSystem>();
        (system.main.duration, system.main.loop, system.main.lifetime) = (1f, loop, 0.5f);
        configure?.Invoke(system);
        return system;
    }

    /// <summary>
    /// The seconds are the total for all frames, not the length of one: 0.9 s in 9 frames gives
    /// steps of 0.1 s.
    /// </summary>
    static void RunFrames(double seconds, int frames = 1)
    {
        for (int i = 0; i < frames; i++)
            Frame.Run(seconds / frames);
    }

    [Fact]
    public void SystemStopsAfterLastParticleAndCanReplay()
    {
        ParticleSystem system = CreateSystem();
        // At 0.9 s the system still emits. At 1.3 s emission has ended, but particles born shortly
        // before 1.0 s live until almost 1.5 s, so it still plays. At 1.6 s the last one is gone.
        RunFrames(0.9, 9);
        Assert.True(system is { isPlaying: true, isEmitting: true, isStopped: false });
        RunFrames(0.4, 4);
        Assert.True(system is { isPlaying: true, isEmitting: false });
        RunFrames(0.3, 3);
        Assert.True(system is { isPlaying: false, isStopped: true, particleCount: 0 });
        system.Play();
        Assert.True(system is { isPlaying: true, isEmitting: true });
        // A system that is stopped before it was rendered stops immediately.
        system = CreateSystem(configure: system => system.emission.bursts = [new(0f, 5)]);
        system.Stop();
        Assert.True(system.isStopped);
    }

    [Fact]
    public void PlayDoesNotRestartPlayingSystem()
    {
        ParticleSystem system = CreateSystem();
        for (int i = 0; i < 9; i++)
        {
            RunFrames(0.1);
            system.Play();
        }
        // The clock reaches 0.9 + 0.7 = 1.6 s, just past the end at 1.5 s. If one of the Play
        // calls had restarted the system, the last of them would leave it at only 0.7 s and still
        // emitting.
        RunFrames(0.7, 7);
        Assert.True(system.isStopped);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void UnrenderedSystemCanBePausedAndCleared(bool isCleared)
    {
        ParticleSystem system = CreateSystem();
        RunFrames(0.4);
        system.Pause();
        if (isCleared)
            system.Clear();
        // Stop only ends the emission, so the particles from the first 0.4 s keep the system from
        // being stopped. After Clear there is nothing to wait for, and it stops at once.
        system.Stop();
        Assert.Equal(isCleared, system.particleCount == 0);
        Assert.Equal(isCleared, system.isStopped);
    }

    [Fact]
    public void StopKeepsOrClearsParticles()
    {
        ParticleSystem parent = CreateSystem(loop: true);
        ParticleSystem child = CreateSystem(loop: true, parent: parent.transform);
        RunFrames(3.0, 10);
        // Both systems loop and would emit forever. Stopping the parent with its children ends the
        // emission of both, but their living particles remain.
        parent.Stop(withChildren: true);
        Assert.True(parent is { isPlaying: true, isEmitting: false });
        Assert.True(child.particleCount > 0);
        child.Stop(withChildren: false, ParticleStop.EmittingAndClear);
        Assert.True(child is { isStopped: true, particleCount: 0 });
        // The child is already empty here, so only the parent's own particles keep it alive. They
        // are gone after 0.6 s, which is longer than their lifetime.
        Assert.True(parent.IsAlive());
        RunFrames(0.6, 2);
        Assert.False(parent.IsAlive());
        parent.Play();
        // Play also starts the children again, even though the child was stopped separately.
        Assert.True(child.isEmitting);
    }

    [Fact]
    public void SystemsHaveSeparateSpeedAndClock()
    {
        ParticleSystem slowSystem = CreateSystem(configure: system => system.main.simulationSpeed = 0.1f);
        ParticleSystem unscaledSystem = CreateSystem(configure: system => system.main.useUnscaledTime = true);
        ParticleSystem pausedSystem = CreateSystem();
        RunFrames(0.5);
        pausedSystem.Pause();
        RunFrames(2.0, 8);
        // After 2.5 s of frames, the slow system has advanced by only 0.25 s of its own time,
        // while the paused one still stands at 0.5 s.
        Assert.True(slowSystem.isPlaying);
        Assert.True(pausedSystem is { isPaused: true, isPlaying: false, isStopped: false });
        // With a time scale of 0 only the unscaled system moves on. It had already finished, so
        // Play starts it again and it ends within the 2 s, while the other one is resumed but
        // stays where it was.
        Time.timeScale = 0f;
        try
        {
            unscaledSystem.Play();
            pausedSystem.Play();
            RunFrames(2.0);
            Assert.False(unscaledSystem.isPlaying);
            Assert.True(pausedSystem.isPlaying);
        }
        finally
        {
            // The time scale is global, so without this reset it would also stop the clock of
            // tests that run later.
            Time.timeScale = 1f;
        }
    }

    [Theory]
    [InlineData(0f, 0)]
    [InlineData(0.25f, 5)]
    [InlineData(0.45f, 13)] // including the burst at 0.4 s
    [InlineData(1.2f, 6)] // the particles that were emitted from 0.7 s on
    public void SimulateShowsParticlesAtGivenTime(float seconds, int expectedCount)
    {
        // With 20 particles per second, 0.45 s gives 9 plus the burst of 4. At 1.2 s, only
        // particles born between 0.7 s and the end of emission at 1.0 s remain, which are 6, and
        // the burst has expired at 0.9 s. The tolerance of one allows for rounding at the limits.
        ParticleSystem system = CreateSystem();
        system.emission.rate = 20f;
        system.emission.bursts = [new(0.4f, 4)];
        system.Simulate(seconds);
        Assert.True(system.isPaused);
        Assert.InRange(system.particleCount, expectedCount - 1, expectedCount + 1);
    }

    [Fact]
    public void PrewarmedSystemContinuesFromSimulatedTime()
    {
        ParticleSystem system = CreateSystem(loop: true, configure: system => system.main.prewarm = true);
        system.Simulate(0.1f);
        system.Play();
        system.Stop();
        // No particle can outlive the stop by more than its lifetime of 0.5 s, including those
        // from prewarming, so 0.6 s is enough to empty the system.
        RunFrames(0.6, 6);
        Assert.True(system.isStopped);
    }

    [Fact]
    public void BurstsRepeatPerLoopUpToMaxParticles()
    {
        ParticleSystem system = CreateSystem(loop: true);
        (system.emission.rate, system.emission.bursts, system.main.lifetime) = (0f, [new(0f, 3)], 10f);
        system.Simulate(0.01f);
        Assert.Equal(3, system.particleCount);
        // In 2.5 s the loop of 1 s begins at 0, 1 and 2 s, so there are three bursts of 3. The
        // lifetime of 10 s keeps all of them alive to be counted.
        system.Simulate(2.5f);
        Assert.Equal(9, system.particleCount);
        system.main.maxParticles = 5;
        system.Simulate(2.5f);
        Assert.Equal(5, system.particleCount);
    }

    [Theory]
    [InlineData(1e8f)]
    [InlineData(float.NaN)]
    public void EmissionIsNormalAfterExtremeMovement(float distantX)
    {
        ParticleSystem system = CreateSystem(
            loop: true,
            configure: system => (system.main.inWorld, system.emission.rateOverDistance) = (true, 5f)
        );
        // Emission over distance would demand a huge or undefined number of particles for these
        // jumps. The steps do not restart, so the system sees each change of position as movement.
        foreach (float x in (float[])[0f, distantX, 0f])
        {
            system.transform.position = new(x, 0f, 0f);
            system.Simulate(0.1f, restart: false);
        }
        // One second without movement outlasts all particles from the jumps. What remains is the
        // normal emission over time, about 5 particles within a lifetime of 0.5 s.
        system.Simulate(1f, restart: false);
        Assert.InRange(system.particleCount, 4, 6);
    }

    [Fact]
    public void DyingParticlesTriggerSubEmitters()
    {
        ParticleSystem sparks = CreateSystem();
        (sparks.emission.rate, sparks.emission.bursts) = (0f, [new(0f, 6)]);
        ParticleSystem rocket = CreateSystem(configure: system =>
            system.subEmitters = [new() { system = sparks, moment = SubEmitterMoment.Death }]
        );
        (rocket.emission.rate, rocket.emission.bursts) = (0f, [new(0f, 2)]);
        // While the rocket refers to the sparks as a sub-emitter, their burst is not emitted by
        // playing them, but only when a rocket particle dies.
        sparks.Play();
        Assert.True(sparks.isStopped, "a system without emission stops immediately");
        rocket.Simulate(0.3f);
        Assert.Equal(0, sparks.particleCount);
        rocket.Simulate(0.3f, restart: false);
        // The two rocket particles die at 0.5 s, between the two calls, and each triggers the
        // burst of 6.
        Assert.Equal(12, sparks.particleCount);
        rocket.subEmitters = [];
        // Without the reference, the sparks emit on their own again. Simulate restarts by default,
        // so the 12 earlier particles are dropped and only the system's own burst of 6 counts.
        sparks.Simulate(0.1f);
        Assert.Equal(6, sparks.particleCount);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void LastParticleTriggersSubEmitterWithoutRendering(bool isSimulated)
    {
        ParticleSystem rocket = CreateSystem();
        ParticleSystem sparks = CreateSystem(parent: rocket.transform);
        rocket.subEmitters = [new() { system = sparks, moment = SubEmitterMoment.Death }];
        rocket.main.duration = 0.1f;
        rocket.emission.rate = sparks.emission.rate = 0f;
        rocket.emission.bursts = sparks.emission.bursts = [new(0f, 3)];
        if (isSimulated)
            rocket.Simulate(0.7f);
        for (int i = 0; i < 7 && !isSimulated; i++)
        {
            // The rocket's last particles die at 0.5 s, so in the last round it counts as alive
            // only because of the sparks in its child.
            Assert.True(rocket.IsAlive());
            RunFrames(0.1);
        }
        // Each of the 3 rocket particles leaves 3 sparks. These are born at about 0.5 s and live
        // until 1.0 s, so all 9 still exist at 0.7 s.
        Assert.Equal((false, 9), (rocket.isPlaying, sparks.particleCount));
        // Playing the rocket again does not remove the sparks.
        rocket.Play();
        Assert.True(sparks.isPlaying);
    }

    [Fact]
    public void SystemsCanBeSubEmittersOfEachOther()
    {
        ParticleSystem[] systems = [CreateSystem(), CreateSystem()];
        for (int i = 0; i < 2; i++)
        {
            (systems[i].emission.rate, systems[i].emission.bursts) = (0f, [new(0f, 1)]);
            systems[i].subEmitters = [new() { system = systems[1 - i], moment = SubEmitterMoment.Death }];
        }
        // The first particle of both systems has ended before the first system is updated again.
        foreach (int count in (int[])[1, 1, 0])
        {
            foreach (ParticleSystem system in systems)
                system.Emit(count);
            RunFrames(0.3, 3);
        }
        // Each system emits one particle at 0 s and one at 0.3 s, which die at 0.5 s and 0.8 s and
        // each create one in the other system. At 0.9 s the four originals are gone and their four
        // successors are still alive.
        Assert.Equal(4, systems.Sum(system => system.particleCount));
    }

    [Fact]
    public void SystemRoundTripsAndCopiesHaveSeparateValues()
    {
        ParticleSystem system = CreateSystem();
        system.main.lifetime = new(1f, 2f);
        system.main.simulationSpeed = 2f;
        system.emission.bursts = [new(0.5f, 7)];
        system.looks.color = new(new GradientKey(0f, Color.red), new GradientKey(1f, Color.blue));
        byte[] file = StoredFile.Write(system.sceneObject);
        // The path only tells the loader which format to use, and the content comes from the bytes
        // just written. The loaded object serves as a template for the copies.
        var stored = (SceneObject)AssetFormats.Load("effects/fire.json", file, typeof(SceneObject))!;
        ParticleSystem copy = Engine.Object.Instantiate(stored).GetComponent<ParticleSystem>()!;
        Assert.Equal(new FloatRange(1f, 2f), copy.main.lifetime);
        Assert.Equal(2f, copy.main.simulationSpeed);
        Assert.Equal(7, copy.emission.bursts[0].count);
        Assert.Equal(new Color(0.5f, 0f, 0.5f), copy.looks.color.Evaluate(0.5f));
        // Changing a second copy must affect neither the first copy nor the template, which would
        // happen if the copies shared one settings object.
        Engine.Object.Instantiate(stored).GetComponent<ParticleSystem>()!.main.simulationSpeed = 1f;
        Assert.Equal(2f, copy.main.simulationSpeed);
    }
}
