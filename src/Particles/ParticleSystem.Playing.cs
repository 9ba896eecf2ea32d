using Engine.Particles;

namespace Engine;

// The clock of a particle system. Particles are only moved when a camera renders them. A system that is not visible costs nothing
// and still ends on time.
public sealed partial class ParticleSystem
{
    /// <summary>
    /// The maximum length of a simulation step in seconds. Longer periods are split into at most <see cref="MostSteps"/> steps.
    /// </summary>
    const double LongestStep = 0.05;
    const int MostSteps = 32;

    readonly ParticleStore particles = new();
    State state;
    bool emits;
    bool isSubEmitter;

    /// <summary>The playback time in seconds at the clock time <see cref="clock"/>.</summary>
    double played;
    double clock;

    /// <summary>The playback time up to which the particles were simulated.</summary>
    double moved;

    /// <summary>Whether a simulation step is running. Sub-emitters can call back into the system during that time.</summary>
    bool isMoving;

    /// <summary>The playback time at which the last particle ends, after emission has stopped.</summary>
    double end;

    enum State
    {
        Stopped,
        Playing,
        Paused,
    }

    /// <summary>Gets the playback time in seconds, including the start delay.</summary>
    internal double Now => state == State.Playing ? played + (Clock - clock) * main.simulationSpeed : played;

    internal bool HasBegun => state != State.Stopped;

    ParticleRenderer? DrawnBy => field.Exists() ? field : field = GetComponent<ParticleRenderer>();

    double Clock => main.useUnscaledTime ? Time.unscaledTime : Time.time;

    /// <summary>Gets the number of seconds for which a particle and the sub-emitters that it triggers remain visible.</summary>
    double Memory
    {
        get
        {
            float longest = 0f;
            foreach (SubEmitter sub in sentOut)
                if (sub.system.Exists())
                    longest = MathF.Max(longest, sub.system.main.LongestLife);
            return main.LongestLife + longest;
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

    /// <summary>Stops the sub-emitters, which may have started on their own.</summary>
    void ClaimSubEmitters()
    {
        foreach (SubEmitter sub in sentOut)
        {
            if (!sub.system.Exists() || sub.system == this)
                continue;
            sub.system.isSubEmitter = true;
            if (sub.system.emits)
                sub.system.Stop(ParticleStop.EmittingAndClear);
        }
    }

    internal void GoOnFrom(double now)
    {
        played = now;
        clock = Clock;
    }

    /// <summary>Simulates the particles up to the current time.</summary>
    internal void Advance()
    {
        if (state == State.Playing)
            AdvanceTo(Now);
        EndInTime();
    }

    void AdvanceTo(double now)
    {
        if (isFresh)
        {
            MakeReady();
            if (main is { loop: true, prewarm: true })
            {
                double before = main.startDelay + Memory;
                played += before;
                now += before;
            }
        }
        if (now <= moved)
            return;
        if (now - moved > Memory)
        {
            // Skip the time before: none of its particles is still visible.
            particles.Clear();
            moved = now - Memory;
            lastPosition = transform.position;
        }
        int steps = (int)Math.Clamp(Math.Ceiling((now - moved) / LongestStep), 1, MostSteps);
        double begun = moved;
        // In local space, particles move with the object.
        Vector3 from = main.inWorld ? lastPosition : transform.position;
        Vector3 way = (transform.position - from) / steps;
        isMoving = true;
        for (int i = 0; i < steps; i++)
        {
            double until = i == steps - 1 ? now : begun + (now - begun) * (i + 1) / steps;
            Step(moved, until, now, from + way * i, way);
            moved = until;
        }
        isMoving = false;
        lastPosition = transform.position;
        if (emits && now >= EmissionEnd)
            EndEmission();
    }

    /// <summary>Stops the emission. The end time is fixed from here on.</summary>
    void EndEmission()
    {
        emits = false;
        end = moved + particles.LongestLeft;
    }

    void EndInTime()
    {
        if (state != State.Playing || emits && Now < EmissionEnd)
            return;
        // The last particles may trigger sub-emitters, which extend the end time.
        if (emits || Now >= end)
            AdvanceTo(Now);
        if (Now >= end)
            Stop(ParticleStop.EmittingAndClear);
    }

    void Play()
    {
        if (!isActiveAndEnabled)
            return;
        EndInTime();
        bool goesOn = state == State.Paused || state == State.Playing && emits;
        if (!goesOn)
        {
            Advance();
            emits = !isSubEmitter;
            isFresh = true;
            end = particles.LongestLeft;
            // Start slightly before 0, so that bursts at 0 are included in the first frame.
            moved = -1e-6;
        }
        double before = Now;
        GoOnFrom(goesOn ? before : 0.0);
        state = State.Playing;
        if (!goesOn)
            DrawnBy?.Follow(before);
    }

    void Pause()
    {
        EndInTime();
        if (state != State.Playing)
            return;
        AdvanceTo(Now);
        GoOnFrom(Now);
        state = State.Paused;
    }

    void Stop(ParticleStop how)
    {
        if (state == State.Stopped)
            return;
        if (how == ParticleStop.Emitting)
        {
            // Nothing was emitted yet if the system is stopped immediately after its start.
            if (state == State.Playing && Now > 0.0)
                AdvanceTo(Now);
            EndEmission();
        }
        else
            particles.Clear();
        emits = false;
        GoOnFrom(Now);
        state = particles.Alive > 0 ? State.Playing : State.Stopped;
        if (state == State.Stopped)
            DrawnBy?.Follow();
    }

    void Clear()
    {
        // Include particles that would have been emitted since the last frame.
        if (state == State.Playing)
            AdvanceTo(Now);
        particles.Clear();
        if (!emits)
            end = 0.0;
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
        GoOnFrom(Now + seconds);
        if (Now > 0.0)
            AdvanceTo(Now);
        state = State.Paused;
    }
}
