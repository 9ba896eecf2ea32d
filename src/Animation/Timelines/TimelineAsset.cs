namespace Engine.Timelines;

/// <summary>
/// What happens in a directed scene, and when: tracks of clips. A <see cref="TimelineDirector"/> plays it and says what its tracks work on.
/// </summary>
[ScriptApi]
public sealed class TimelineAsset : SettingsAsset
{
    public TimelineTrack[] tracks = [];

    /// <summary>Seconds until its last clip has ended.</summary>
    public double duration =>
        tracks
            .Where(track => track.Exists() && !track.muted)
            .SelectMany(track => track.clips)
            .Select(clip => clip.end)
            .DefaultIfEmpty()
            .Max();
}

/// <summary>A piece of a track.</summary>
[ScriptApi]
[Stored]
public sealed class TimelineClip
{
    /// <summary>Seconds from the beginning of the timeline.</summary>
    public double start;

    /// <summary>Seconds; below 0 for as long as the asset is. One of 0 begins and ends in one moment.</summary>
    [Stored("duration")]
    double length = -1;

    /// <summary>The second of the asset with which it begins, where the asset knows such.</summary>
    public double clipIn;

    /// <summary>How fast the asset runs, where it can.</summary>
    public double speed = 1;

    /// <summary>
    /// Seconds in which it comes and goes, where it does not overlap another one: those blend into each other. One that lies within
    /// another one is seen in its place.
    /// </summary>
    public double easeIn;
    public double easeOut;

    public PlayableAsset? asset;

    public double duration
    {
        get => length >= 0 ? length : Math.Max(0, ((asset?.duration ?? 0) - From) / Rate);
        set => length = value;
    }

    public double end => start + duration;

    internal bool CanBlend => Can(ClipCaps.Blending);

    /// <summary>The second of the asset that is played at a time of the timeline.</summary>
    internal double TimeAt(double time) => From + (time - start) * Rate;

    double From => Can(ClipCaps.ClipIn) ? clipIn : 0;

    double Rate => Can(ClipCaps.SpeedMultiplier) && speed > 0 ? speed : 1;

    bool Can(ClipCaps what) => asset is not null && (asset.clipCaps & what) != 0;
}
