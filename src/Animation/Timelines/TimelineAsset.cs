namespace Engine.Timelines;

/// <summary>
/// A timeline: tracks with clips that start and end at certain times. A <see cref="TimelineDirector"/> plays the timeline and
/// binds its tracks to objects.
/// </summary>
[ScriptApi]
public sealed class TimelineAsset : SettingsAsset
{
    public TimelineTrack[] tracks = [];

    /// <summary>Gets the duration in seconds, which is the end of the last clip. Muted tracks are ignored.</summary>
    public double duration =>
        tracks
            .Where(track => track.Exists() && !track.muted)
            .SelectMany(track => track.clips)
            .Select(clip => clip.end)
            .DefaultIfEmpty()
            .Max();
}

/// <summary>A clip on a track of a timeline.</summary>
[ScriptApi]
[Stored]
public sealed class TimelineClip
{
    /// <summary>The start in seconds from the start of the timeline.</summary>
    public double start;

    /// <summary>
    /// The duration in seconds. If it is negative, the clip lasts until the end of the asset. A clip with a duration of 0
    /// starts and ends at the same time.
    /// </summary>
    [Stored("duration")]
    double length = -1;

    /// <summary>
    /// The time in the asset at which the clip starts, in seconds. Ignored if the asset does not support
    /// <see cref="ClipCaps.ClipIn"/>.
    /// </summary>
    public double clipIn;

    /// <summary>The speed factor. Ignored if the asset does not support <see cref="ClipCaps.SpeedMultiplier"/>.</summary>
    public double speed = 1;

    /// <summary>
    /// The duration of the fade-in in seconds. If the clip overlaps the end of the previous clip, the fade-in lasts as long as
    /// the overlap instead. Ignored if the asset does not support <see cref="ClipCaps.Blending"/>.
    /// </summary>
    public double easeIn;

    /// <summary>
    /// The duration of the fade-out in seconds. If the next clip overlaps the end of this clip, the fade-out lasts as long as
    /// the overlap instead. Ignored if the asset does not support <see cref="ClipCaps.Blending"/>.
    /// </summary>
    public double easeOut;

    public PlayableAsset? asset;

    public double duration
    {
        get => length >= 0 ? length : Math.Max(0, ((asset?.duration ?? 0) - AssetStart) / Rate);
        set => length = value;
    }

    public double end => start + duration;

    internal bool CanBlend => Supports(ClipCaps.Blending);

    /// <summary>Returns the time in the asset in seconds that corresponds to a time of the timeline.</summary>
    internal double GetAssetTime(double time) => AssetStart + (time - start) * Rate;

    double AssetStart => Supports(ClipCaps.ClipIn) ? clipIn : 0;

    double Rate => Supports(ClipCaps.SpeedMultiplier) && speed > 0 ? speed : 1;

    bool Supports(ClipCaps feature) => asset is not null && (asset.clipCaps & feature) != 0;
}
