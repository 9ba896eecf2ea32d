namespace Engine;

/// <summary>The settings for the movement of particles.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleMotion
{
    /// <summary>The acceleration in world space, in units per second squared, for example gravity, lift or wind.</summary>
    public Vector3 force;

    /// <summary>The air resistance. In each second, the speed is multiplied by e to the power of -drag.</summary>
    public float drag;

    /// <summary>The speed of the turbulence that moves particles, in units per second.</summary>
    public float turbulence;

    /// <summary>The size of the eddies in units.</summary>
    public float eddySize = 1f;

    /// <summary>The rotation speed in degrees per second.</summary>
    public FloatRange spin;
}
