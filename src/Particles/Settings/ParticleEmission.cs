namespace Engine;

/// <summary>The emission settings of a particle system.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleEmission
{
    /// <summary>The number of particles per second.</summary>
    public float rate = 10f;

    /// <summary>The number of particles per unit that the object moves. Only used for particles in world space.</summary>
    public float rateOverDistance;

    /// <summary>Groups of particles that are emitted together.</summary>
    public ParticleBurst[] bursts = [];
}

/// <summary>A group of particles that are emitted together, at a time in seconds from the start of each cycle.</summary>
[ScriptApi]
[Stored]
public record struct ParticleBurst(float time, int count)
{
    public float time = time;
    public int count = count;
}
