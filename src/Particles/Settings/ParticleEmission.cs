namespace Engine;

/// <summary>When particles are born.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleEmission
{
    /// <summary>Particles a second.</summary>
    public float rate = 10f;

    /// <summary>Particles for each unit that the object moves; they are born along its way. Only for those that stay in the world.</summary>
    public float rateOverDistance;

    /// <summary>Many at once.</summary>
    public ParticleBurst[] bursts = [];
}

/// <summary>Particles that are born together, at a time after the beginning of each round.</summary>
[ScriptApi]
[Stored]
public record struct ParticleBurst(float time, int count)
{
    public float time = time;
    public int count = count;
}
