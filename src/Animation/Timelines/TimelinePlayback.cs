using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// The playback of a timeline. It sets the time and weight of each clip, and notifies the clips when they start and end. Events
/// within a frame happen in chronological order, however long the frame is. Clips may jump to another time or stop the timeline
/// in their callbacks.
/// </summary>
sealed class TimelinePlayback
{
    /// <summary>The maximum number of starts, ends and jumps per frame.</summary>
    const int MaxSteps = 1000;

    static readonly List<TimelinePlayback> endedTimelines = [];

    readonly TimelineDirector director;
    readonly TimelineAsset asset;
    readonly double duration;
    ClipPlayback[]? clips;
    ClipEvent[] events = [];

    int nextEvent;
    double currentTime;
    double? jumpTime;

    /// <summary>
    /// Whether the clips are being updated. Clips that start in this update, such as sounds, can only be paused after it.
    /// </summary>
    bool isUpdating;

    /// <summary>
    /// Whether the clips are being notified of the end of the timeline. A clip may let the timeline continue by setting its
    /// time.
    /// </summary>
    bool isEnding;

    /// <summary>
    /// Ends the timelines that have reached their end. This happens at the end of the frame, so that their last frame is
    /// visible. A timeline does not end if it was paused or its time was set in the meantime.
    /// </summary>
    static TimelinePlayback() =>
        Frame.Ending.Add(static () =>
        {
            foreach (TimelinePlayback timeline in endedTimelines)
            {
                if (timeline.jumpTime is not null || !timeline.Graph.isPlaying)
                    continue;
                // The clip at the end may ask to repeat its section.
                timeline.isEnding = true;
                timeline.DeactivateClips();
                timeline.isEnding = false;
                if (timeline.jumpTime is null)
                    timeline.director.StopEnded(timeline);
            }
            endedTimelines.Clear();
        });

    public TimelinePlayback(TimelineDirector director, TimelineAsset asset, double start)
    {
        (this.director, this.asset) = (director, asset);
        duration = asset.duration;
        jumpTime = start;
        Graph = new(asset.name) { AdvanceOverride = Advance, OnUpdated = UpdatePausedClips };
    }

    public PlayableGraph Graph { get; }

    public double Time => jumpTime ?? currentTime;

    public void Jump(double time) => jumpTime = time;

    public void SetPaused(bool isPaused)
    {
        // Playing a timeline again at its end restarts it.
        if (isEnding && !isPaused)
            jumpTime ??= 0;
        if (isPaused != Graph.isPlaying)
            return;
        if (isPaused)
            Graph.Stop();
        else
            Graph.Play();
        if (!isUpdating)
            UpdatePausedClips();
    }

    public void End()
    {
        DeactivateClips();
        Graph.Destroy();
    }

    void DeactivateClips()
    {
        foreach (ClipPlayback clip in clips ?? [])
            clip.Deactivate();
    }

    void Advance(double seconds)
    {
        // If the director was destroyed in this frame, the target objects may be missing.
        if (!director.Exists())
            return;
        // If the game continues after a pause, clips that end in this frame must continue, too.
        UpdatePausedClips();
        isUpdating = true;
        if (clips is null)
            CreateClips();
        double remaining = jumpTime is null ? seconds : 0;
        bool isAdvancing = remaining > 0;
        for (int step = 0; step < MaxSteps && Graph.exists; step++)
        {
            if (jumpTime is { } target)
            {
                jumpTime = null;
                Seek(target);
            }
            else if (!AdvanceToNextEvent(ref remaining, isAdvancing))
                break;
        }
        if (!Graph.exists)
            return;
        foreach (ClipPlayback clip in clips!)
            if (clip.IsActive)
                clip.AdvanceTo(currentTime);
    }

    /// <summary>Advances to the next start or end of a clip. Returns false if there is none in the rest of the frame.</summary>
    bool AdvanceToNextEvent(ref double remaining, bool isAdvancing)
    {
        double target = Math.Min(currentTime + remaining, duration);
        if (nextEvent < events.Length && events[nextEvent].Time <= target)
        {
            ClipEvent clipEvent = events[nextEvent++];
            remaining -= clipEvent.Time - currentTime;
            currentTime = clipEvent.Time;
            if (!clipEvent.IsEnd)
                clipEvent.Clip.Activate(currentTime);
            if (clipEvent.IsEnd ? currentTime < duration || director.isLooping : clipEvent.Clip.Start == clipEvent.Clip.End)
                clipEvent.Clip.Finish();
            return true;
        }
        remaining -= target - currentTime;
        currentTime = target;
        if (currentTime < duration || !isAdvancing)
            return false;
        if (director.isLooping && duration > 0)
        {
            jumpTime = 0;
            return true;
        }
        if (!endedTimelines.Contains(this))
            endedTimelines.Add(this);
        return false;
    }

    void Seek(double time)
    {
        currentTime = double.IsFinite(time) ? Math.Clamp(time, 0, duration) : 0;
        nextEvent = Array.FindIndex(events, clipEvent => clipEvent.Time > currentTime);
        if (nextEvent < 0)
            nextEvent = events.Length;
        foreach (ClipPlayback clip in clips!)
            if (clip.IsActive && !clip.IsActiveAt(currentTime, duration))
                clip.Deactivate();
        foreach (ClipPlayback clip in clips)
        {
            if (jumpTime is not null || !Graph.exists)
                return;
            if (!clip.IsActiveAt(currentTime, duration))
                continue;
            if (clip.IsActive)
                clip.JumpTo(currentTime);
            else
                clip.Activate(currentTime);
            if (clip.Start == clip.End)
                clip.Finish();
        }
    }

    void UpdatePausedClips()
    {
        isUpdating = false;
        // Sounds and videos run in real time. They would otherwise end while the game is paused.
        bool isPaused = !Graph.isPlaying || Graph.clock == PlayableClock.Game && Engine.Time.timeScale == 0f;
        foreach (ClipPlayback clip in clips ?? [])
            clip.SetPaused(isPaused);
    }

    void CreateClips()
    {
        var result = new List<ClipPlayback>();
        foreach (TimelineTrack track in asset.tracks)
        {
            if (!track.Exists() || track.muted || director.IsTargetDestroyed(track.name))
                continue;
            try
            {
                CreateClips(track, result);
            }
            catch (Exception e)
            {
                Debug.LogException(e, track);
            }
        }
        clips = [.. result.OrderBy(clip => clip.Start)];
        // At equal times, ends come before starts.
        events =
        [
            .. clips
                .Where(clip => clip.End > clip.Start)
                .Select(clip => new ClipEvent(clip.End, true, clip))
                .Concat(clips.Select(clip => new ClipEvent(clip.Start, false, clip)))
                .OrderBy(clipEvent => clipEvent.Time)
                .ThenBy(clipEvent => !clipEvent.IsEnd),
        ];
        Graph.NotifyStart();
    }

    void CreateClips(TimelineTrack track, List<ClipPlayback> result)
    {
        var target = track.boundType is { } type ? director.GetBinding(track.name, type) : director.GetBinding(track.name);
        if (target is null && track.boundType is not null)
            Debug.LogWarning(
                $"{director.name}: The track \"{track.name}\" is not bound to an object of type {track.boundType.Name}.",
                director
            );
        Playable mixer = track.CreateTrackMixer(Graph, director.sceneObject, track.clips.Length);
        track.Bind(Graph, mixer, target);
        ClipPlayback? previous = null;
        foreach (var (port, clip) in track.clips.Index().OrderBy(indexedClip => indexedClip.Item.start))
        {
            if (!clip.asset.Exists())
                continue;
            var playback = new ClipPlayback(clip, clip.asset.CreatePlayable(Graph, director.sceneObject), mixer, port, target);
            previous?.BlendWith(playback);
            result.Add(playback);
            if (previous is null || playback.End >= previous.End)
                previous = playback;
        }
    }

    readonly record struct ClipEvent(double Time, bool IsEnd, ClipPlayback Clip);
}
