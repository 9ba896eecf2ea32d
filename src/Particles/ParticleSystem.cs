using Engine.Particles;

namespace Engine;

/// <summary>
/// Emits particles for effects such as smoke, fire and sparks. The <see cref="ParticleRenderer"/> of the same object draws them.
/// Most methods also apply to the particle systems of child objects.
/// </summary>
/// <remarks>
/// Particles are simulated when a camera renders them, after all other updates of the frame. A system that is not visible still
/// ends on time, and the missing time is simulated when it becomes visible. Settings can be changed at any time, but curves,
/// gradients and settings that affect the bounds are only applied when the system restarts.
/// </remarks>
[ScriptApi]
public sealed partial class ParticleSystem : Component
{
    ParticleSystem[]? selfOnly;

    [Stored("subEmitters")]
    SubEmitter[] storedSubEmitters = [];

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

    /// <summary>
    /// Gets or sets the systems that emit their bursts where particles of this system are born or end. Sub-emitters do not emit
    /// on their own.
    /// </summary>
    public SubEmitter[] subEmitters
    {
        get => [.. storedSubEmitters];
        set
        {
            foreach (SubEmitter previous in storedSubEmitters)
                if (previous.system.Exists())
                    previous.system.isSubEmitter = false;
            storedSubEmitters = [.. value];
            ClaimSubEmitters();
        }
    }

    public int subEmitterCount => storedSubEmitters.Length;

    /// <summary>Returns a sub-emitter, or null if the entry is empty.</summary>
    public ParticleSystem? GetSubEmitter(int index) => storedSubEmitters[index].system;

    /// <summary>
    /// Gets whether the system is playing, even if it is not visible. A system plays from <see cref="Play"/> until its last
    /// particle has ended; a looping system plays until it is stopped. False while the system is paused.
    /// </summary>
    public bool isPlaying
    {
        get
        {
            StopIfFinished();
            return state == State.Playing;
        }
    }

    public bool isPaused => state == State.Paused;

    /// <summary>Gets whether the system has stopped and its last particle has ended.</summary>
    public bool isStopped => !isPlaying && !isPaused;

    /// <summary>Gets whether the system is playing and will emit more particles.</summary>
    public bool isEmitting => isPlaying && canEmit;

    /// <summary>
    /// Gets the playback time in seconds, including the start delay. It restarts at 0 after each duration if the system loops,
    /// and otherwise stops at the duration.
    /// </summary>
    public float time =>
        (float)(main.loop && main.duration > 0f ? PlaybackTime % main.duration : Math.Min(PlaybackTime, main.duration));

    /// <summary>Gets the number of particles after the last simulation step.</summary>
    public int particleCount => particles.AliveCount;

    /// <summary>Returns whether this system or, optionally, a system below it is playing or paused.</summary>
    public bool IsAlive(bool withChildren = true)
    {
        foreach (ParticleSystem system in GetSystems(withChildren))
            if (!system.isStopped)
                return true;
        return false;
    }

    /// <summary>
    /// Starts the system or continues it after a pause. Has no effect on a playing system; a stopped one restarts.
    /// </summary>
    public void Play(bool withChildren = true)
    {
        foreach (ParticleSystem system in GetSystems(withChildren))
            system.Play();
    }

    public void Pause(bool withChildren = true)
    {
        foreach (ParticleSystem system in GetSystems(withChildren))
            system.Pause();
    }

    public void Stop(bool withChildren = true, ParticleStop mode = ParticleStop.Emitting)
    {
        foreach (ParticleSystem system in GetSystems(withChildren))
            system.Stop(mode);
    }

    /// <summary>Removes all particles. A system that still emits continues to play; otherwise, it ends.</summary>
    public void Clear(bool withChildren = true)
    {
        foreach (ParticleSystem system in GetSystems(withChildren))
            system.Clear();
    }

    /// <summary>Simulates the system for a number of seconds, by default from its start, and pauses it.</summary>
    public void Simulate(float seconds, bool withChildren = true, bool restart = true)
    {
        // Start with the children: a parent may trigger them as sub-emitters, and they must not restart after that.
        ReadOnlySpan<ParticleSystem> systems = GetSystems(withChildren);
        for (int i = systems.Length - 1; i >= 0; i--)
            systems[i].Simulate(seconds, restart);
    }

    /// <summary>
    /// Emits particles immediately, even if the system is stopped. Does nothing while the component is disabled.
    /// </summary>
    public void Emit(int count) => Emit(count, transform.position);

    /// <summary>Converts a world direction to the space of the particles. Its length does not change.</summary>
    internal Vector3 ToParticles(Vector3 direction) => main.inWorld ? direction : ToObject(direction);

    /// <summary>Converts a world direction to the object's local space. Its length does not change.</summary>
    internal Vector3 ToObject(Vector3 direction) =>
        transform.worldToLocalMatrix.MultiplyVector(direction).normalized * direction.magnitude;

    /// <summary>
    /// Writes the vertices of all particles so that they face a camera, and returns the bounds of the particles. The directions
    /// of the camera are in the space of the particles.
    /// </summary>
    internal Bounds Write(Span<EffectVertex> vertices, Vector3 right, Vector3 up) =>
        ParticleQuadWriter.Write(vertices, particles, tables, looks, right, up);

    /// <summary>Returns this system and, optionally, all active systems below it.</summary>
    ReadOnlySpan<ParticleSystem> GetSystems(bool withChildren) =>
        withChildren && transform.childCount > 0 ? sceneObject.GetComponentsInChildren<ParticleSystem>() : selfOnly ??= [this];
}

/// <summary>Specifies what happens to existing particles when a system stops.</summary>
[ScriptApi]
public enum ParticleStop
{
    /// <summary>Particles stay until the end of their lifetime.</summary>
    Emitting = 0,

    /// <summary>Particles are removed immediately.</summary>
    EmittingAndClear = 1,
}
