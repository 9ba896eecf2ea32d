namespace Engine;

/// <summary>What moves particles while they live.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleMotion
{
    /// <summary>Units per second squared by which all are drawn along, in the world: weight, the lift of hot smoke, wind.</summary>
    public Vector3 force;

    /// <summary>The share of its speed that the air takes from a particle each second, as an exponent of e.</summary>
    public float drag;

    /// <summary>The speed of eddies that carry particles along.</summary>
    public float turbulence;

    /// <summary>The size of those eddies in units.</summary>
    public float eddySize = 1f;

    /// <summary>Degrees a second by which particles turn.</summary>
    public FloatRange spin;
}
