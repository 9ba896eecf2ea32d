namespace Engine.Sound;

/// <summary>
/// The definition of a sound bank: sounds, the events that play them, and the groups and parameters that affect them. The asset
/// packer adds the samples (see <see cref="PackedBank"/>). Everything is identified by name, independently of the bank.
/// </summary>
public sealed class SoundBank : SettingsAsset
{
    /// <summary>Whether there is a separate version of the bank with different samples for each language.</summary>
    public bool isLocalized;

    public List<SoundBus> buses = [];
    public List<SoundParameter> parameters = [];

    /// <summary>The state groups, which apply to the whole game, such as the type of music.</summary>
    public List<SoundGroup> states = [];

    /// <summary>The switch groups, which apply to single objects, such as the surface under a character's feet.</summary>
    public List<SoundGroup> switches = [];

    public List<SoundNode> sounds = [];
    public List<SoundEvent> events = [];
}

/// <summary>A group of sounds whose volume is changed together. A bus can be part of another bus.</summary>
[Stored]
public sealed class SoundBus
{
    public string name = "";
    public string parent = "";

    /// <summary>The volume in decibels.</summary>
    public float volume;
    public List<SoundCurve> curves = [];
}

/// <summary>A number that the game sets globally or for single objects, and that affects sounds.</summary>
[Stored]
public sealed class SoundParameter
{
    public string name = "";
    public float initial;
}

/// <summary>A group of values of which one is active at a time. The first value is the default.</summary>
[Stored]
public sealed class SoundGroup
{
    public string name = "";
    public List<string> values = [];
}

/// <summary>Defines how a parameter affects a sound or a bus.</summary>
[Stored]
public sealed class SoundCurve
{
    public string parameter = "";
    public SoundProperty changes;

    /// <summary>
    /// The points of the curve: x is the value of the parameter, y the change of the property. Values between two points are
    /// interpolated.
    /// </summary>
    public List<Vector2> points = [];

    internal float Evaluate(float value)
    {
        if (points.Count == 0)
            return 0f;
        int next = points.FindIndex(point => point.x > value);
        if (next <= 0)
            return next == 0 ? points[0].y : points[^1].y;
        var (from, to) = (points[next - 1], points[next]);
        return Mathf.Lerp(from.y, to.y, Mathf.InverseLerp(from.x, to.x, value));
    }
}

public enum SoundProperty
{
    /// <summary>The volume in decibels.</summary>
    Volume,

    /// <summary>The pitch in cents (hundredths of a semitone).</summary>
    Pitch,
}
