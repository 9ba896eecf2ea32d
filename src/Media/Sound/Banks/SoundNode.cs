namespace Engine.Sound;

/// <summary>
/// A sound that events can play: one of several sound files, or another sound that is chosen by a state or switch.
/// </summary>
[Stored]
public sealed class SoundNode
{
    public string name = "";

    /// <summary>The sound files, by their paths below the bank's folder, without the ending.</summary>
    public List<string> files = [];

    /// <summary>Which of them is played.</summary>
    public SoundOrder order;

    /// <summary>Goes on until it is stopped: one file from its end to its beginning, several each after the other.</summary>
    public bool loops;

    /// <summary>The state or switch group that chooses among <see cref="choices"/>, when it has no files of its own.</summary>
    public string group = "";
    public List<SoundChoice> choices = [];

    public string bus = "";

    /// <summary>In decibels, and by how much it differs from one time to the next at most.</summary>
    public float volume;
    public float volumeSpread;

    /// <summary>In hundredths of a semitone.</summary>
    public float pitch;
    public float pitchSpread;

    /// <summary>
    /// How far the sound carries: with full volume to the first distance, not at all from the second on. Without the second one it is
    /// heard alike everywhere.
    /// </summary>
    public float near = 1f;
    public float far;

    /// <summary>
    /// The length of a bar in seconds, for music. When its state changes, the next piece begins on a bar of this one, which then takes
    /// <see cref="fade"/> seconds to end.
    /// </summary>
    public double bar;
    public float fade;

    public List<SoundCurve> curves = [];
}

public enum SoundOrder
{
    /// <summary>Any but the last one.</summary>
    Random,
    InTurn,
}

[Stored]
public sealed class SoundChoice
{
    /// <summary>The state or switch for which the sound is meant.</summary>
    public string value = "";

    /// <summary>None for silence.</summary>
    public string sound = "";
}
