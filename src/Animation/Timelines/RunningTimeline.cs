using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// The playback of a timeline. It sets the time and weight of each clip, and notifies the clips when they start and end. Events
/// within a frame happen in chronological order, however long the frame is. Clips may jump to another time or stop the timeline
/// in their callbacks.
/// </summary>
sealed class RunningTimeline
{
    /// <summary>The maximum number of starts, ends and jumps per frame.</summary>
    const int MostSteps = 1000;

    static readonly List<RunningTimeline> ended = [];

    readonly TimelineDirector director;
    readonly TimelineAsset asset;
    readonly double duration;
    RunningClip[]? clips;
    Moment[] moments = [];

    /// <summary>The index of the next event.</summary>
    int next;
    double now;
    double? jump;

    /// <summary>
    /// Whether the clips are being updated. Clips that start in this update, such as sounds, can only be paused after it.
    /// </summary>
    bool isMoving;

    /// <summary>
    /// Whether the clips are being notified of the end of the timeline. They may let it continue by setting its time.
    /// </summary>
    bool isOver;

    /// <summary>
    /// Ends the timelines at the end of the frame, so that their last frame is visible. A timeline continues if it was paused or
    /// its time was set in the meantime.
    /// </summary>
    static RunningTimeline() =>
        Frame.Ending.Add(static () =>
        {
            foreach (RunningTimeline timeline in ended)
            {
                if (timeline.jump is not null || !timeline.Graph.isPlaying)
                    continue;
                // The clip at the end may ask to repeat its section.
                timeline.isOver = true;
                timeline.LeaveClips();
                timeline.isOver = false;
                if (timeline.jump is null)
                    timeline.director.End(timeline);
            }
            ended.Clear();
        });

    public RunningTimeline(TimelineDirector director, TimelineAsset asset, double start)
    {
        (this.director, this.asset) = (director, asset);
        duration = asset.duration;
        jump = start;
        Graph = new(asset.name) { Mover = Advance, Shown = HoldClips };
    }

    public PlayableGraph Graph { get; }

    public double Time => jump ?? now;

    public void Jump(double to) => jump = to;

    public void Hold(bool isHeld)
    {
        // Playing a timeline again at its end restarts it.
        if (isOver && !isHeld)
            jump ??= 0;
        if (isHeld != Graph.isPlaying)
            return;
        if (isHeld)
            Graph.Stop();
        else
            Graph.Play();
        if (!isMoving)
            HoldClips();
    }

    public void End()
    {
        LeaveClips();
        Graph.Destroy();
    }

    void LeaveClips()
    {
        foreach (RunningClip clip in clips ?? [])
            clip.Leave();
    }

    void Advance(double seconds)
    {
        // If the director was destroyed in this frame, the target objects may be missing.
        if (!director.Exists())
            return;
        // If the game continues after a pause, clips that end in this frame must continue, too.
        HoldClips();
        isMoving = true;
        if (clips is null)
            Build();
        double left = jump is null ? seconds : 0;
        bool moves = left > 0;
        for (int step = 0; step < MostSteps && Graph.exists; step++)
        {
            if (jump is { } to)
            {
                jump = null;
                Enter(to);
            }
            else if (!GoOn(ref left, moves))
                break;
        }
        if (!Graph.exists)
            return;
        foreach (RunningClip clip in clips!)
            if (clip.IsOn)
                clip.MoveTo(now);
    }

    /// <summary>Advances to the next event. Returns false if there is none in the rest of the frame.</summary>
    bool GoOn(ref double left, bool moves)
    {
        double goal = Math.Min(now + left, duration);
        if (next < moments.Length && moments[next].At <= goal)
        {
            Moment moment = moments[next++];
            left -= moment.At - now;
            now = moment.At;
            if (!moment.IsEnd)
                moment.Clip.Begin(now);
            if (moment.IsEnd ? now < duration || director.isLooping : moment.Clip.Start == moment.Clip.End)
                moment.Clip.Finish();
            return true;
        }
        left -= goal - now;
        now = goal;
        if (now < duration || !moves)
            return false;
        if (director.isLooping && duration > 0)
        {
            jump = 0;
            return true;
        }
        if (!ended.Contains(this))
            ended.Add(this);
        return false;
    }

    void Enter(double time)
    {
        now = double.IsFinite(time) ? Math.Clamp(time, 0, duration) : 0;
        next = Array.FindIndex(moments, moment => moment.At > now);
        if (next < 0)
            next = moments.Length;
        foreach (RunningClip clip in clips!)
            if (clip.IsOn && !clip.Holds(now, duration))
                clip.Leave();
        foreach (RunningClip clip in clips)
        {
            if (jump is not null || !Graph.exists)
                return;
            if (!clip.Holds(now, duration))
                continue;
            if (clip.IsOn)
                clip.JumpTo(now);
            else
                clip.Begin(now);
            if (clip.Start == clip.End)
                clip.Finish();
        }
    }

    void HoldClips()
    {
        isMoving = false;
        // Sounds and videos run in real time. They would otherwise end while the game is paused.
        bool isHeld = !Graph.isPlaying || Graph.clock == PlayableClock.Game && Engine.Time.timeScale == 0f;
        foreach (RunningClip clip in clips ?? [])
            clip.Hold(isHeld);
    }

    void Build()
    {
        var found = new List<RunningClip>();
        foreach (TimelineTrack track in asset.tracks)
        {
            if (!track.Exists() || track.muted || director.HasLost(track.name))
                continue;
            try
            {
                Build(track, found);
            }
            catch (Exception e)
            {
                Debug.LogException(e, track);
            }
        }
        clips = [.. found.OrderBy(clip => clip.Start)];
        // At equal times, ends come before starts.
        moments =
        [
            .. clips
                .Where(clip => clip.End > clip.Start)
                .Select(clip => new Moment(clip.End, true, clip))
                .Concat(clips.Select(clip => new Moment(clip.Start, false, clip)))
                .OrderBy(moment => moment.At)
                .ThenBy(moment => !moment.IsEnd),
        ];
        Graph.TellStart();
    }

    void Build(TimelineTrack track, List<RunningClip> found)
    {
        var bound = track.boundType is { } type ? director.GetBinding(track.name, type) : director.GetBinding(track.name);
        if (bound is null && track.boundType is not null)
            Debug.LogWarning(
                $"{director.name}: The track \"{track.name}\" is not bound to an object of type {track.boundType.Name}.",
                director
            );
        Playable mixer = track.CreateTrackMixer(Graph, director.sceneObject, track.clips.Length);
        track.Bind(Graph, mixer, bound);
        RunningClip? last = null;
        foreach (var (port, clip) in track.clips.Index().OrderBy(one => one.Item.start))
        {
            if (!clip.asset.Exists())
                continue;
            var made = new RunningClip(clip, clip.asset.CreatePlayable(Graph, director.sceneObject), mixer, port, bound);
            last?.BlendWith(made);
            found.Add(made);
            if (last is null || made.End >= last.End)
                last = made;
        }
    }

    readonly record struct Moment(double At, bool IsEnd, RunningClip Clip);
}
