namespace Engine;

/// <summary>The duration of a <see cref="ParticleSystem"/> and the initial values of its particles.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleMain
{
    /// <summary>The length of a cycle in seconds. A system that does not loop stops emitting after one cycle.</summary>
    public float duration = 5f;
    public bool loop = true;

    /// <summary>The delay in seconds before the first particle.</summary>
    public float startDelay;

    /// <summary>Whether a looping system starts as if it had already been playing for a long time.</summary>
    public bool prewarm;

    /// <summary>Whether the system plays automatically when it is enabled.</summary>
    public bool playOnEnable = true;

    /// <summary>Whether particles keep their world position when the object moves. Otherwise they move with the object.</summary>
    public bool inWorld;

    /// <summary>The maximum number of live particles.</summary>
    public int maxParticles = 1000;

    /// <summary>The lifetime of a particle in seconds.</summary>
    public FloatRange lifetime = 5f;

    /// <summary>The initial speed in units per second, in the direction that the shape defines.</summary>
    public FloatRange startSpeed = 5f;

    /// <summary>The initial size of a particle in units.</summary>
    public FloatRange startSize = 1f;

    /// <summary>The initial rotation in degrees.</summary>
    public FloatRange startRotation;

    /// <summary>
    /// The start color. Each particle gets a random color between <see cref="startColor"/> and <see cref="otherStartColor"/>.
    /// </summary>
    public Color startColor = Color.white;

    /// <inheritdoc cref="startColor"/>
    public Color otherStartColor = Color.white;

    /// <summary>Gets or sets the playback speed. 1 is normal speed; negative values are not allowed.</summary>
    [Stored]
    public float simulationSpeed
    {
        get;
        set
        {
            if (value < 0f)
                throw new ArgumentOutOfRangeException(nameof(value), value, "The simulation speed cannot be negative.");
            double now = System?.PlaybackTime ?? 0.0;
            field = value;
            System?.SetPlaybackTime(now);
        }
    } = 1f;

    /// <summary>Gets or sets whether the system continues to play while game time is stopped.</summary>
    [Stored]
    public bool useUnscaledTime
    {
        get;
        set
        {
            double now = System?.PlaybackTime ?? 0.0;
            field = value;
            System?.SetPlaybackTime(now);
        }
    }

    /// <summary>Gets the longest lifetime of a particle in seconds. The range can be given in either order.</summary>
    internal float MaxLifetime => MathF.Max(lifetime.min, lifetime.max);

    /// <summary>Gets or sets the system that uses these settings; null until the system is created.</summary>
    internal ParticleSystem? System { get; set; }
}
