namespace Engine.Sound;

/// <summary>
/// A sound that events can play. It consists of one or more sound files, or selects another sound by the value of a state or
/// switch.
/// </summary>
[Stored]
public sealed class SoundNode
{
    public string name = "";

    /// <summary>The paths of the sound files, relative to Assets/Content/Wwise and without extension.</summary>
    public List<string> files = [];

    /// <summary>The order in which the files are played.</summary>
    public SoundOrder order;

    /// <summary>Whether the sound repeats until it is stopped. Several files are played one after another.</summary>
    public bool loops;

    /// <summary>
    /// The state or switch group that selects one of the <see cref="choices"/>. If it is empty, the sound plays its
    /// <see cref="files"/>.
    /// </summary>
    public string group = "";
    public List<SoundChoice> choices = [];

    public string bus = "";

    /// <summary>
    /// The volume in decibels. Each time the sound is played, a random value of up to <see cref="volumeSpread"/> is added or
    /// subtracted.
    /// </summary>
    public float volume;
    public float volumeSpread;

    /// <summary>
    /// The pitch in cents (hundredths of a semitone). Each time the sound is played, a random value of up to
    /// <see cref="pitchSpread"/> is added or subtracted.
    /// </summary>
    public float pitch;
    public float pitchSpread;

    /// <summary>
    /// The distance up to which the sound has its full volume. From the distance <see cref="far"/> on, the sound is silent. If
    /// <see cref="far"/> is 0, the volume does not depend on the distance.
    /// </summary>
    public float near = 1f;
    public float far;

    /// <summary>
    /// The length of a bar in seconds, for music. When a state selects other music, it starts at the next bar of the current
    /// music, which then fades out in <see cref="fade"/> seconds.
    /// </summary>
    public double bar;
    public float fade;

    public List<SoundCurve> curves = [];
}

public enum SoundOrder
{
    /// <summary>A random file, but not the previous one.</summary>
    Random,
    InTurn,
}

[Stored]
public sealed class SoundChoice
{
    /// <summary>The value of the state or switch that selects the sound.</summary>
    public string value = "";

    /// <summary>The name of the sound, or an empty string for silence.</summary>
    public string sound = "";
}
