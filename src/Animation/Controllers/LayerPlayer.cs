namespace Engine.Animation;

/// <summary>
/// Runs the states of a layer. They lie over each other in the order in which they were entered, each fading in over those before it;
/// one that has come fully ends these. So a change can always come, also in the middle of another one, and nothing jumps.
/// </summary>
/// <remarks>
/// Time goes on in pieces that end wherever a state is left or has faded out. What happens, and when, is thereby the same at
/// any frame rate.
/// </remarks>
sealed class LayerPlayer
{
    /// <summary>More changes than this in one evaluation have conditions that always hold: the rest waits for the next one.</summary>
    const int MostChanges = 16;

    /// <summary>A motion that goes round more often than this in one evaluation has a faulty speed: the rest is not told.</summary>
    const int MostRounds = 1000;

    readonly ControllerPlayer owner;
    readonly List<Playing> playing = [];
    readonly Stack<Playing> free = new();
    MachinePlan? announced;
    double posedPlace;

    /// <summary>It has begun, and nobody has seen where: what is set until the next evaluation still counts for that.</summary>
    bool isAtBeginning;

    public LayerPlayer(ControllerPlayer owner, LayerPlan plan, int index)
    {
        (this.owner, Plan, Index) = (owner, plan, index);
        Weight = plan.Layer.weight;
    }

    public LayerPlan Plan { get; }
    public int Index { get; }
    public float Weight { get; set; }

    /// <summary>The state that plays, or is left.</summary>
    public Playing? Current => playing.Count > 0 ? playing[0] : null;

    /// <summary>The state that fades in.</summary>
    public Playing? Next => playing.Count > 1 ? Newest : null;

    /// <summary>Playings with lower numbers were cut off.</summary>
    public long FirstSinceJump { get; private set; }

    Playing Newest => playing[^1];

    /// <summary>Begins where the layer begins.</summary>
    public void Restart()
    {
        foreach (Playing left in playing)
            free.Push(left);
        playing.Clear();
        if (Plan.Root.Begin(this) is { } state)
            Add(state, 0, 0);
        FirstSinceJump = owner.LastNumber;
        isAtBeginning = true;
    }

    /// <summary>All that plays is broken off: who has heard of its beginning hears of its end.</summary>
    public void TellEnds()
    {
        foreach (Playing left in playing)
        {
            if (left.IsEntered)
                Tell(left.State.Behaviours, new(0, this, left.Number) { State = left.Info, IsExit = true });
            left.IsEntered = false;
        }
        for (; announced is not null; announced = announced.Parent)
            Tell(announced.Behaviours, new(0, this, owner.LastNumber) { MachineHash = announced.PathHash, IsExit = true });
    }

    /// <summary>Plays a state alone, from now on.</summary>
    public void Jump(StatePlan state, double time)
    {
        EndBefore(playing.Count, 0);
        Add(state, time, 0);
        FirstSinceJump = Newest.Number;
    }

    /// <summary>Plays a state alone; if it was to be seen anyway it goes on.</summary>
    public void Jump(StatePlan state)
    {
        isAtBeginning = false;
        if (playing.Count > 0 && Newest.State == state)
        {
            EndBefore(playing.Count - 1, 0);
            FirstSinceJump = Newest.Number;
        }
        else
            Jump(state, 0);
    }

    /// <summary>Lets a state fade in over the others, in seconds or in lengths of its own.</summary>
    public void Fade(StatePlan state, double time, double duration, bool inLengths)
    {
        Add(state, time, duration, inLengths);
        if (Newest.Faded >= 1)
            EndBefore(playing.Count - 1, 0);
    }

    public void Advance(double seconds)
    {
        if (isAtBeginning)
            Restart();
        isAtBeginning = false;
        if (playing.Count == 0)
            return;
        double left = Math.Abs(seconds);
        // Not worked out from what is left: by a rounding less, the new state would be told of before the end of the old one.
        double done = 0;
        int direction = Math.Sign(seconds);
        for (int changes = 0; ; )
        {
            Announce(done);
            foreach (Playing state in playing)
                state.Measure(owner.Clips, owner.Values);
            double step = left;
            double place = 0;
            var way = changes < MostChanges ? NextWay(direction, ref step, out place) : null;
            if (ShortenToFadeEnd(ref step))
                way = null;

            Playing leaving = Newest;
            foreach (Playing state in playing)
                Move(state, step * direction, way is not null && state == leaving && place >= 0 ? place : null, done);
            left -= step;
            done += step;
            EndBefore(FirstFullyIn(), done);
            if (way is not null)
            {
                changes++;
                Take(way, done);
            }
            else if (left <= 0)
                return;
        }
    }

    public AnimationClip[] ClipsOf(Playing? state)
    {
        if (state?.State.Motion is not { } motion)
            return [];
        state.Measure(owner.Clips, owner.Values);
        return
        [
            .. motion.Clips.Where((clip, i) => state.Shares[i] > 0f).Select(clip => owner.Clips[clip]).OfType<AnimationClip>(),
        ];
    }

    /// <summary>Whether time has changed what there is to be seen.</summary>
    public bool HasMoved =>
        playing.Count > 1 || playing.Count == 1 && Newest.State.Motion is not null && Newest.Place != posedPlace;

    /// <summary>Lays what the states play over a pose.</summary>
    public void AddTo(Pose pose, bool fromStart)
    {
        if (playing.Count == 0 || Weight <= 0f)
            return;
        posedPlace = playing[0].Place;
        AnimatorLayer layer = Plan.Layer;
        if (pose.IsEmpty && Weight == 1f && !layer.additive && layer.mask is null)
        {
            AddClips(pose, fromStart);
            return;
        }
        Pose over = pose.Over;
        over.Clear();
        AddClips(over, fromStart);
        if (layer.additive)
        {
            Pose start = over.Over;
            start.Clear();
            AddClips(start, fromStart: true);
            pose.LayMovement(start, over, Weight, layer.mask);
        }
        else
            pose.Lay(over, Weight, layer.mask);
    }

    void AddClips(Pose pose, bool fromStart)
    {
        double left = 1;
        for (int i = playing.Count - 1; i >= 0 && left > 0; i--)
        {
            Playing state = playing[i];
            double share = i == 0 ? left : left * state.Faded;
            left -= share;
            if (state.State.Motion is not { } motion || share <= 0)
                continue;
            for (int c = 0; c < motion.Clips.Length; c++)
                if (state.Shares[c] > 0f && owner.Clips[motion.Clips[c]] is { } clip)
                    pose.Add(clip, fromStart ? 0 : state.Place, (float)share * state.Shares[c]);
        }
    }

    public bool Holds(TransitionPlan way)
    {
        foreach (ref readonly ConditionPlan condition in way.Conditions.AsSpan())
            if (!condition.Holds(owner.ValueFor(Index, condition.Parameter)))
                return false;
        return true;
    }

    /// <summary>The state that a way leads to in the end; null when there is none. Triggers on the way are used.</summary>
    public StatePlan? Follow(TransitionPlan way)
    {
        if (owner.Steps > MostChanges)
            return null;
        foreach (ref readonly ConditionPlan condition in way.Conditions.AsSpan())
            owner.Use(Index, condition.Parameter);
        owner.Steps++;
        try
        {
            if (way.Target is StatePlan state)
                return state;
            var machine = (MachinePlan)way.Target;
            if (!way.IsExit)
                return machine.Begin(this);
            foreach (TransitionPlan exit in machine.Exit)
                if (Holds(exit) && Follow(exit) is { } next)
                    return next;
            return (machine.Parent ?? machine).Begin(this);
        }
        finally
        {
            owner.Steps--;
        }
    }

    /// <summary>The first way that can be taken within the step, which then ends there.</summary>
    /// <param name="place">Where the state is left, when the way waits for a place of its motion; otherwise below 0.</param>
    TransitionPlan? NextWay(int direction, ref double step, out double place)
    {
        TransitionPlan? next = null;
        place = -1;
        foreach (TransitionPlan way in Plan.AnyState)
            if (way.Transition.restarts || !IsIn(way.Target))
                Consider(way, direction, ref next, ref step, ref place);
        foreach (TransitionPlan way in Newest.State.Ways)
            Consider(way, direction, ref next, ref step, ref place);
        return next;
    }

    void Consider(TransitionPlan way, int direction, ref TransitionPlan? next, ref double step, ref double place)
    {
        double at = way.Transition.exitTime;
        double delay = 0;
        if (at >= 0)
        {
            at = NextTime(at);
            if (at > Newest.Time && !(direction * Newest.Rate > 0))
                return;
            delay = at > Newest.Time ? (at - Newest.Time) / Newest.Rate : 0;
        }
        // Of ways at the same moment the first one counts.
        if (delay > step || next is not null && delay >= step || !Holds(way))
            return;
        (next, step, place) = (way, delay, delay > 0 ? at : -1);
    }

    /// <summary>When the motion comes by a place next.</summary>
    double NextTime(double place)
    {
        double time = Newest.Time;
        if (!Newest.IsLooping || place >= 1)
            return place;
        double rounds = Math.Floor(time - place);
        return Newest.IsFresh && place + rounds == time ? time : place + rounds + 1;
    }

    bool IsIn(object target) =>
        target is StatePlan state ? state == Newest.State : ((MachinePlan)target).Holds(Newest.State.Machine);

    bool ShortenToFadeEnd(ref double step)
    {
        bool shorter = false;
        for (int i = 1; i < playing.Count; i++)
        {
            double rest = (1 - playing[i].Faded) * playing[i].FadeLength;
            if (rest >= step)
                continue;
            step = rest;
            shorter = true;
        }
        return shorter;
    }

    int FirstFullyIn()
    {
        for (int i = playing.Count - 1; i > 0; i--)
            if (playing[i].Faded > 1 - 1e-9)
                return i;
        return 0;
    }

    void Take(TransitionPlan way, double done)
    {
        if (Follow(way) is not { } state)
            return;
        double seconds = way.Transition.duration * (way.Transition.relative ? Newest.Length : 1);
        Add(state, way.Transition.offset, seconds);
        if (Newest.Faded >= 1)
            EndBefore(playing.Count - 1, done);
    }

    void Add(StatePlan state, double time, double fade, bool inLengths = false)
    {
        if (!free.TryPop(out var added))
            added = new();
        added.Begin(state, time, ++owner.LastNumber);
        added.Measure(owner.Clips, owner.Values);
        added.FadeIn(playing.Count == 0 ? 0 : fade * (inLengths ? added.Length : 1));
        playing.Add(added);
        isAtBeginning = false;
        owner.Version++;
    }

    /// <summary>Ends the first ones.</summary>
    void EndBefore(int count, double done)
    {
        if (count == 0)
            return;
        for (int i = 0; i < count; i++)
        {
            Playing ended = playing[i];
            if (ended.IsEntered)
                Tell(ended.State.Behaviours, new(done, this, ended.Number) { State = ended.Info, IsExit = true });
            free.Push(ended);
        }
        playing.RemoveRange(0, count);
        owner.Version++;
    }

    void Move(Playing state, double seconds, double? to, double done)
    {
        double from = state.Time;
        if (seconds < 0 && !state.IsLooping)
            from = Math.Min(from, 1);
        double time = to ?? from + seconds * state.Rate;
        if (time < 0 && !state.IsLooping)
            time = 0;
        if (state.State.Motion is { } motion)
            for (int i = 0; i < motion.Clips.Length; i++)
                if (state.Shares[i] > 0f && owner.Clips[motion.Clips[i]] is { Moments.Count: > 0 } clip)
                    NoteEvents(clip, state, from, time, done);
        state.Time = time;
        state.IsFresh = false;
        if (state.Faded < 1)
            state.Faded = Math.Min(1, state.Faded + Math.Abs(seconds) / state.FadeLength);
    }

    /// <summary>
    /// The events that lie on the way, the end of the way included and its beginning not: there they were in the step before. Only
    /// a fresh state has nothing before it.
    /// </summary>
    void NoteEvents(AnimationClip clip, Playing state, double from, double to, double done)
    {
        double rate = Math.Abs(state.Rate);
        double low = Math.Min(from, to);
        double high = Math.Max(from, to);
        // One round more at both ends: the differences are rounded, the times are not.
        double round = state.IsLooping ? Math.Max(low < 0 ? double.MinValue : 0, Math.Ceiling(low) - 2) : 0;
        double last = state.IsLooping ? Math.Floor(high) + 1 : 0;
        // The end of a round comes before the beginning of the next one.
        for (int more = (int)Math.Min(last - round, MostRounds); more >= 0; more--, round++)
            foreach (AnimationEvent moment in clip.Moments)
            {
                double place = clip.length > 0f ? Math.Clamp(moment.time / clip.length, 0f, 1f) : 0;
                double at = round + (state.RunsBackwards ? 1 - place : place);
                if (at < low || at > high || at == from && !state.IsFresh)
                    continue;
                double after = rate > 0 ? Math.Abs(at - from) / rate : 0;
                owner.Happenings.Add(new(done + after, this, state.Number) { Event = moment });
            }
    }

    /// <summary>Tells of the machines and the state that were entered.</summary>
    void Announce(double done)
    {
        Playing newest = Newest;
        if (newest.IsEntered)
            return;
        MachinePlan machine = newest.State.Machine;
        for (var at = announced; at is not null && !at.Holds(machine); at = at.Parent)
            Tell(at.Behaviours, new(done, this, newest.Number) { MachineHash = at.PathHash, IsExit = true });
        AnnounceMachines(machine, done);
        announced = machine;
        newest.IsEntered = true;
        Tell(newest.State.Behaviours, new(done, this, newest.Number) { State = newest.Info });
    }

    void AnnounceMachines(MachinePlan machine, double done)
    {
        if (announced is not null && machine.Holds(announced))
            return;
        if (machine.Parent is { } outer)
            AnnounceMachines(outer, done);
        Tell(machine.Behaviours, new(done, this, Newest.Number) { MachineHash = machine.PathHash });
    }

    void Tell(Range behaviours, Happening happening)
    {
        var (first, count) = behaviours.GetOffsetAndLength(owner.Behaviours.Length);
        for (int i = 0; i < count; i++)
            owner.Happenings.Add(happening with { Behaviour = owner.Behaviours[first + i] });
    }
}
