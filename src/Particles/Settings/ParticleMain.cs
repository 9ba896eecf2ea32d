namespace Engine;

/// <summary>How long a <see cref="ParticleSystem"/> plays, and what its particles are like when they are born.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleMain
{
    /// <summary>The seconds in which particles are born; then the system begins anew, or ends with its last particle.</summary>
    public float duration = 5f;
    public bool loop = true;

    /// <summary>Seconds before the first particle.</summary>
    public float startDelay;

    /// <summary>A looping system begins as if it had played for long.</summary>
    public bool prewarm;

    /// <summary>It plays whenever it is enabled; otherwise it waits to be asked.</summary>
    public bool playOnEnable = true;

    /// <summary>Particles stay where they are in the world when the object moves on; otherwise they move with it.</summary>
    public bool inWorld;

    /// <summary>While there are so many, none are born.</summary>
    public int maxParticles = 1000;

    /// <summary>The seconds that a particle lives.</summary>
    public FloatRange lifetime = 5f;

    /// <summary>Units a second, in the direction that the shape gives.</summary>
    public FloatRange startSpeed = 5f;

    /// <summary>The side of a particle, in units.</summary>
    public FloatRange startSize = 1f;

    /// <summary>Degrees by which particles are turned.</summary>
    public FloatRange startRotation;

    /// <summary>Each particle has a colour between these two.</summary>
    public Color startColor = Color.white;

    /// <inheritdoc cref="startColor"/>
    public Color otherStartColor = Color.white;

    /// <summary>How fast it plays: 1 as the clock.</summary>
    [Stored]
    public float simulationSpeed
    {
        get;
        set
        {
            if (value < 0f)
                throw new ArgumentOutOfRangeException(nameof(value), value, "particles cannot run back");
            double now = System?.Now ?? 0.0;
            field = value;
            System?.GoOnFrom(now);
        }
    } = 1f;

    /// <summary>It plays on while the game's time stands still.</summary>
    [Stored]
    public bool useUnscaledTime
    {
        get;
        set
        {
            double now = System?.Now ?? 0.0;
            field = value;
            System?.GoOnFrom(now);
        }
    }

    /// <summary>Whichever way round the two ends were given.</summary>
    internal float LongestLife => MathF.Max(lifetime.min, lifetime.max);

    /// <summary>The system whose clock these settings drive, once it is there.</summary>
    internal ParticleSystem? System { get; set; }
}
