using Engine.Particles;

namespace Engine;

// The clock of a system. It only says how far the particles have to be moved when somebody looks; so a system that nobody sees costs
// nothing, and still ends in time.
public sealed partial class ParticleSystem
{
    /// <summary>Longer spans are gone through in several steps, but not in more than so many.</summary>
    const double LongestStep = 0.05;
    const int MostSteps = 32;

    readonly ParticleStore particles = new();
    State state;
    bool emits;
    bool isSubEmitter;

    /// <summary>Seconds since the beginning, at the program's time <see cref="clock"/>.</summary>
    double played;
    double clock;

    /// <summary>Up to there the particles have been moved.</summary>
    double moved;

    /// <summary>Its particles are being moved, and those that end may send out others here, too.</summary>
    bool isMoving;

    /// <summary>When the last particle ends, once no more are to come.</summary>
    double end;

    enum State
    {
        Stopped,
        Playing,
        Paused,
    }

    /// <summary>Seconds since the beginning, the delay included.</summary>
    internal double Now => state == State.Playing ? played + (Clock - clock) * main.simulationSpeed : played;

    internal bool HasBegun => state != State.Stopped;

    ParticleRenderer? DrawnBy => field.Exists() ? field : field = GetComponent<ParticleRenderer>();

    double Clock => main.useUnscaledTime ? Time.unscaledTime : Time.time;

    /// <summary>The seconds for which something is to be seen of a moment: a particle, or what it has sent out with its end.</summary>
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

    /// <summary>They may have begun by themselves already.</summary>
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

    /// <summary>Brings the particles to where they are now.</summary>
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
            // What is older has left nothing to see.
            particles.Clear();
            moved = now - Memory;
            lastPosition = transform.position;
        }
        int steps = (int)Math.Clamp(Math.Ceiling((now - moved) / LongestStep), 1, MostSteps);
        double begun = moved;
        // To particles that it takes along the object stands still.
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

    /// <summary>From here on the clock alone tells when it is over.</summary>
    void EndEmission()
    {
        emits = false;
        end = moved + particles.LongestLeft;
    }

    void EndInTime()
    {
        if (state != State.Playing || emits && Now < EmissionEnd)
            return;
        // The last ones may still send out others, and so go on.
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
            end = 0.0;
            // A little before the beginning, so that what happens at 0 comes with the first picture.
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
            if (state == State.Playing)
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
        // Those too that nobody has seen yet.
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
