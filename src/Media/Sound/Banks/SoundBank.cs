namespace Engine.Sound;

/// <summary>
/// What people write about a bank: sounds, the events that play them, and what both go by. The packer puts the samples to it, see
/// <see cref="PackedBank"/>. Everything is found by its name, in whichever bank it is.
/// </summary>
public sealed class SoundBank : SettingsAsset
{
    /// <summary>There is a bank of this name for each language, with other samples.</summary>
    public bool isLocalized;

    public List<SoundBus> buses = [];
    public List<SoundParameter> parameters = [];

    /// <summary>What can be the case in the whole game, such as which music fits.</summary>
    public List<SoundGroup> states = [];

    /// <summary>What can be the case for one object, such as the ground below its feet.</summary>
    public List<SoundGroup> switches = [];

    public List<SoundNode> sounds = [];
    public List<SoundEvent> events = [];
}

/// <summary>Several sounds whose volume is changed together; it can be a part of another bus.</summary>
[Stored]
public sealed class SoundBus
{
    public string name = "";
    public string parent = "";

    /// <summary>In decibels.</summary>
    public float volume;
    public List<SoundCurve> curves = [];
}

/// <summary>A number that the game sets, for everybody or for one object, and by which sounds change.</summary>
[Stored]
public sealed class SoundParameter
{
    public string name = "";
    public float initial;
}

/// <summary>Names of which one holds at a time, the first one until another is set.</summary>
[Stored]
public sealed class SoundGroup
{
    public string name = "";
    public List<string> values = [];
}

/// <summary>How a parameter changes a sound or a bus.</summary>
[Stored]
public sealed class SoundCurve
{
    public string parameter = "";
    public SoundProperty changes;

    /// <summary>The parameter's value and what is added there, with straight lines in between.</summary>
    public List<Vector2> points = [];

    internal float At(float value)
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
    /// <summary>In decibels.</summary>
    Volume,

    /// <summary>In hundredths of a semitone.</summary>
    Pitch,
}
