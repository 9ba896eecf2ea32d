using Engine.Particles;

namespace Engine;

// The clock of a particle system. Particles are only moved when a camera renders them. A system that is not visible costs nothing
// and still ends on time.
public sealed partial class ParticleSystem
{
    /// <summary>
    /// The maximum length of a simulation step in seconds. Longer periods are split into at most <see cref="MaxSteps"/> steps.
    /// </summary>
    const double MaxStepDuration = 0.05;
    const int MaxSteps = 32;

    readonly ParticleStore particles = new();
    State state;
    bool canEmit;
    bool isSubEmitter;

    /// <summary>The playback time in seconds at the clock time <see cref="savedClock"/>.</summary>
    double savedTime;
    double savedClock;

    /// <summary>The playback time up to which the particles were simulated.</summary>
    double simulatedTime;

    /// <summary>Whether a simulation step is running. Sub-emitters can call back into the system during that time.</summary>
    bool isSimulating;

    /// <summary>The playback time at which the last particle ends, after emission has stopped.</summary>
    double endTime;

    enum State
    {
        Stopped,
        Playing,
        Paused,
    }

    /// <summary>Gets the playback time in seconds, including the start delay.</summary>
    internal double PlaybackTime => state == State.Playing ? savedTime + (Clock - savedClock) * main.simulationSpeed : savedTime;

    internal bool HasStarted => state != State.Stopped;

    ParticleRenderer? AttachedRenderer => field.Exists() ? field : field = GetComponent<ParticleRenderer>();

    double Clock => main.useUnscaledTime ? Time.unscaledTime : Time.time;

    /// <summary>Gets the number of seconds for which a particle and the sub-emitters that it triggers remain visible.</summary>
    double MaxVisibleTime
    {
        get
        {
            float subEmitterLifetime = 0f;
            foreach (SubEmitter sub in storedSubEmitters)
                if (sub.system.Exists())
                    subEmitterLifetime = MathF.Max(subEmitterLifetime, sub.system.main.MaxLifetime);
            return main.MaxLifetime + subEmitterLifetime;
        }
    }

    double EmissionEnd => main.loop ? double.PositiveInfinity : main.startDelay + main.duration;

    public override void OnCreate() => main.System = this;

    public override void OnEnable()
    {
        ClaimSubEmitters();
        if (main.playOnEnable)
            Play();
    }

    public override void OnDisable() => Stop(ParticleStop.EmittingAndClear);

    /// <summary>
    /// Marks the systems in <see cref="subEmitters"/> as sub-emitters and stops those that started on their own.
    /// </summary>
    void ClaimSubEmitters()
    {
        foreach (SubEmitter sub in storedSubEmitters)
        {
            if (!sub.system.Exists() || sub.system == this)
                continue;
            sub.system.isSubEmitter = true;
            if (sub.system.canEmit)
                sub.system.Stop(ParticleStop.EmittingAndClear);
        }
    }

    internal void SetPlaybackTime(double now)
    {
        savedTime = now;
        savedClock = Clock;
    }

    /// <summary>Simulates the particles up to the current time.</summary>
    internal void Advance()
    {
        if (state == State.Playing)
            AdvanceTo(PlaybackTime);
        StopIfFinished();
    }

    void AdvanceTo(double now)
    {
        if (isFresh)
        {
            InitializeEmission();
            if (main is { loop: true, prewarm: true })
            {
                double prewarmTime = main.startDelay + MaxVisibleTime;
                savedTime += prewarmTime;
                now += prewarmTime;
            }
        }
        if (now <= simulatedTime)
            return;
        if (now - simulatedTime > MaxVisibleTime)
        {
            // Skip the time before: none of its particles is still visible.
            particles.Clear();
            simulatedTime = now - MaxVisibleTime;
            lastPosition = transform.position;
        }
        int steps = (int)Math.Clamp(Math.Ceiling((now - simulatedTime) / MaxStepDuration), 1, MaxSteps);
        double start = simulatedTime;
        // In local space, particles move with the object.
        Vector3 from = main.inWorld ? lastPosition : transform.position;
        Vector3 movement = (transform.position - from) / steps;
        isSimulating = true;
        for (int i = 0; i < steps; i++)
        {
            double until = i == steps - 1 ? now : start + (now - start) * (i + 1) / steps;
            Step(simulatedTime, until, now, from + movement * i, movement);
            simulatedTime = until;
        }
        isSimulating = false;
        lastPosition = transform.position;
        if (canEmit && now >= EmissionEnd)
            EndEmission();
    }

    /// <summary>Stops the emission. The end time is fixed from here on.</summary>
    void EndEmission()
    {
        canEmit = false;
        endTime = simulatedTime + particles.MaxRemainingLifetime;
    }

    void StopIfFinished()
    {
        if (state != State.Playing || canEmit && PlaybackTime < EmissionEnd)
            return;
        // The last particles may trigger sub-emitters, which extend the end time.
        if (canEmit || PlaybackTime >= endTime)
            AdvanceTo(PlaybackTime);
        if (PlaybackTime >= endTime)
            Stop(ParticleStop.EmittingAndClear);
    }

    void Play()
    {
        if (!isActiveAndEnabled)
            return;
        StopIfFinished();
        bool isContinuing = state == State.Paused || state == State.Playing && canEmit;
        if (!isContinuing)
        {
            Advance();
            canEmit = !isSubEmitter;
            isFresh = true;
            endTime = particles.MaxRemainingLifetime;
            // Start slightly before 0, so that bursts at 0 are included in the first frame.
            simulatedTime = -1e-6;
        }
        double previousTime = PlaybackTime;
        SetPlaybackTime(isContinuing ? previousTime : 0.0);
        state = State.Playing;
        if (!isContinuing)
            AttachedRenderer?.OnPlaybackChanged(previousTime);
    }

    void Pause()
    {
        StopIfFinished();
        if (state != State.Playing)
            return;
        AdvanceTo(PlaybackTime);
        SetPlaybackTime(PlaybackTime);
        state = State.Paused;
    }

    void Stop(ParticleStop mode)
    {
        if (state == State.Stopped)
            return;
        if (mode == ParticleStop.Emitting)
        {
            // Nothing was emitted yet if the system is stopped immediately after its start.
            if (state == State.Playing && PlaybackTime > 0.0)
                AdvanceTo(PlaybackTime);
            EndEmission();
        }
        else
            particles.Clear();
        canEmit = false;
        SetPlaybackTime(PlaybackTime);
        state = particles.AliveCount > 0 ? State.Playing : State.Stopped;
        if (state == State.Stopped)
            AttachedRenderer?.OnPlaybackChanged();
    }

    void Clear()
    {
        // Include particles that would have been emitted since the last frame.
        if (state == State.Playing)
            AdvanceTo(PlaybackTime);
        particles.Clear();
        if (!canEmit)
            endTime = 0.0;
    }

    void Simulate(float seconds, bool restart)
    {
        if (restart || state == State.Stopped)
        {
            Stop(ParticleStop.EmittingAndClear);
            Play();
        }
        if (state == State.Stopped)
            return;
        SetPlaybackTime(PlaybackTime + seconds);
        if (PlaybackTime > 0.0)
            AdvanceTo(PlaybackTime);
        state = State.Paused;
    }
}
