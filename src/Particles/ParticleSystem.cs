using Engine.Particles;

namespace Engine;

/// <summary>
/// Smoke, fire, sparks and whatever else is made of many short-lived pictures. The <see cref="ParticleRenderer"/> on the same object
/// draws them. Most methods also reach the systems below the object.
/// </summary>
/// <remarks>
/// Particles are moved when a camera sees them, after everything else in the frame has moved. What nobody sees goes by the clock alone:
/// it ends in time, and is made up for when it comes into view. Settings can be changed at any time; curves, gradients and all that
/// decides how far particles get count from the next <see cref="Play"/> on.
/// </remarks>
[ScriptApi]
public sealed partial class ParticleSystem : Component
{
    ParticleSystem[]? alone;

    [Stored("subEmitters")]
    SubEmitter[] sentOut = [];

    [Stored]
    public ParticleMain main { get; private set; } = new();

    [Stored]
    public ParticleEmission emission { get; private set; } = new();

    [Stored]
    public ParticleShape shape { get; private set; } = new();

    [Stored]
    public ParticleMotion motion { get; private set; } = new();

    [Stored]
    public ParticleLooks looks { get; private set; } = new();

    /// <summary>Systems that send out their bursts where particles of this one are born or end; by themselves they send nothing.</summary>
    public SubEmitter[] subEmitters
    {
        get => [.. sentOut];
        set
        {
            foreach (SubEmitter former in sentOut)
                if (former.system.Exists())
                    former.system.isSubEmitter = false;
            sentOut = [.. value];
            ClaimSubEmitters();
        }
    }

    public int subEmitterCount => sentOut.Length;

    /// <summary>Null when the place is empty.</summary>
    public ParticleSystem? GetSubEmitter(int index) => sentOut[index].system;

    /// <summary>
    /// From <see cref="Play"/> on until the last particle has ended, seen or not; a looping system plays until it is stopped. Not while
    /// it is paused.
    /// </summary>
    public bool isPlaying
    {
        get
        {
            EndInTime();
            return state == State.Playing;
        }
    }

    public bool isPaused => state == State.Paused;

    /// <summary>Nothing is left of it.</summary>
    public bool isStopped => !isPlaying && !isPaused;

    /// <summary>More particles are to come.</summary>
    public bool isEmitting => isPlaying && emits;

    /// <summary>The seconds since the round began.</summary>
    public float time => (float)(main.loop && main.duration > 0f ? Now % main.duration : Math.Min(Now, main.duration));

    /// <summary>How many there were when they were last moved.</summary>
    public int particleCount => particles.Alive;

    /// <summary>It, or with children one below it, plays or is paused.</summary>
    public bool IsAlive(bool withChildren = true)
    {
        foreach (ParticleSystem system in Reached(withChildren))
            if (!system.isStopped)
                return true;
        return false;
    }

    /// <summary>Begins, or goes on after a pause. One that still plays is left alone; one that has been stopped begins anew.</summary>
    public void Play(bool withChildren = true)
    {
        foreach (ParticleSystem system in Reached(withChildren))
            system.Play();
    }

    public void Pause(bool withChildren = true)
    {
        foreach (ParticleSystem system in Reached(withChildren))
            system.Pause();
    }

    public void Stop(bool withChildren = true, ParticleStop how = ParticleStop.Emitting)
    {
        foreach (ParticleSystem system in Reached(withChildren))
            system.Stop(how);
    }

    /// <summary>Takes all particles away; the system goes on.</summary>
    public void Clear(bool withChildren = true)
    {
        foreach (ParticleSystem system in Reached(withChildren))
            system.Clear();
    }

    /// <summary>Shows the system as it is after so many more seconds, or so many from its beginning, and pauses it.</summary>
    public void Simulate(float seconds, bool withChildren = true, bool restart = true)
    {
        // From below: what a system sends out on its way must not begin anew after it.
        ReadOnlySpan<ParticleSystem> systems = Reached(withChildren);
        for (int i = systems.Length - 1; i >= 0; i--)
            systems[i].Simulate(seconds, restart);
    }

    /// <summary>Sends out so many at once, whether the system plays or not.</summary>
    public void Emit(int count) => Emit(count, transform.position);

    /// <summary>A direction in the world as it is in the space where the particles live, which may be mirrored or stretched.</summary>
    internal Vector3 ToParticles(Vector3 direction) => main.inWorld ? direction : ToObject(direction);

    /// <summary>The same in the object's own space. It keeps its length.</summary>
    internal Vector3 ToObject(Vector3 direction) =>
        transform.worldToLocalMatrix.MultiplyVector(direction).normalized * direction.magnitude;

    /// <summary>Writes the corners of all particles for a camera, given by its directions in the space where they live.</summary>
    internal Bounds Write(Span<EffectVertex> corners, Vector3 right, Vector3 up) =>
        ParticleQuads.Write(corners, particles, tables, looks, right, up);

    /// <summary>This system, and with children those below it that are active.</summary>
    ReadOnlySpan<ParticleSystem> Reached(bool withChildren) =>
        withChildren && transform.childCount > 0 ? sceneObject.GetComponentsInChildren<ParticleSystem>() : alone ??= [this];
}

/// <summary>What stopping does to the particles that are there.</summary>
[ScriptApi]
public enum ParticleStop
{
    /// <summary>They live on to their end.</summary>
    Emitting = 0,

    /// <summary>They vanish.</summary>
    EmittingAndClear = 1,
}
