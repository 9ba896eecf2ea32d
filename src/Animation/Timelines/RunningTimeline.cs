using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// A timeline that is being played: says what the time of each clip is and how much of it shows, and tells the clips when they begin and
/// end. What lies within a frame happens in its order, however long the frame is. A clip may do anything meanwhile: jump elsewhere, or end
/// the timeline.
/// </summary>
sealed class RunningTimeline
{
    /// <summary>Beginnings, ends and jumps in one frame.</summary>
    const int MostSteps = 1000;

    static readonly List<RunningTimeline> ended = [];

    readonly TimelineDirector director;
    readonly TimelineAsset asset;
    readonly double duration;
    RunningClip[]? clips;
    Moment[] moments = [];

    /// <summary>The first moment that is still to come.</summary>
    int next;
    double now;
    double? jump;

    /// <summary>The clips have their turn. What begins only now, such as a sound, can be held only afterwards.</summary>
    bool isMoving;

    /// <summary>Its clips hear of their end, and may let it go on.</summary>
    bool isOver;

    /// <summary>The last picture stays for its frame, and for longer when somebody pauses it there or goes back from it.</summary>
    static RunningTimeline() =>
        Frame.Ending.Add(static () =>
        {
            foreach (RunningTimeline timeline in ended)
            {
                if (timeline.jump is not null || !timeline.Graph.isPlaying)
                    continue;
                // Its last section may ask to be repeated.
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
        // Who plays it again now means from its beginning.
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
        // A director that has been destroyed in this frame has nothing left to work on.
        if (!director.Exists())
            return;
        // When the game goes on, so does what comes to its end in this very frame.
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

    /// <summary>Goes on to the next moment; false when none is left in this frame.</summary>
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
        // Sounds and films go by the clock: they would be over before the game goes on.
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
        // What ends makes room for what begins.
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
            Debug.LogWarning($"{director.name}: the track \"{track.name}\" has no {track.boundType.Name} to work on", director);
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
