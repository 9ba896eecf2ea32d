namespace Engine.Animation;

/// <summary>
/// Runs the states of a layer. Active states are in the order in which they were entered. Each fades in on top of the previous
/// ones, which end when it is completely visible. A new transition can therefore start at any time, also during another one,
/// without a visible jump.
/// </summary>
/// <remarks>
/// An evaluation is divided into steps that end when a state is left or has faded in. Events and their times are therefore
/// independent of the frame rate.
/// </remarks>
sealed class LayerPlayer
{
    /// <summary>
    /// The maximum number of state changes per evaluation. It is only exceeded by transitions whose conditions are always met.
    /// The remaining time is then skipped.
    /// </summary>
    const int MostChanges = 16;

    /// <summary>
    /// The maximum number of loops per evaluation for which events are reported. It is only exceeded if the speed is wrong.
    /// </summary>
    const int MostRounds = 1000;

    readonly ControllerPlayer owner;
    readonly List<Playing> playing = [];
    readonly Stack<Playing> free = new();
    MachinePlan? announced;
    double posedPlace;

    /// <summary>
    /// Whether the layer has restarted and was not evaluated since. Parameters that are set before the next evaluation still
    /// affect the initial state.
    /// </summary>
    bool isAtBeginning;

    public LayerPlayer(ControllerPlayer owner, LayerPlan plan, int index)
    {
        (this.owner, Plan, Index) = (owner, plan, index);
        Weight = plan.Layer.weight;
    }

    public LayerPlan Plan { get; }
    public int Index { get; }
    public float Weight { get; set; }

    /// <summary>Gets the current state. During a transition, this is the previous state.</summary>
    public Playing? Current => playing.Count > 0 ? playing[0] : null;

    /// <summary>Gets the state that is fading in, or null.</summary>
    public Playing? Next => playing.Count > 1 ? Newest : null;

    /// <summary>Gets the number of the first state since the last jump. States with lower numbers were interrupted.</summary>
    public long FirstSinceJump { get; private set; }

    Playing Newest => playing[^1];

    /// <summary>Restarts with the initial state.</summary>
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

    /// <summary>Interrupts all states. Reports the exit of all states and state machines whose entry was reported.</summary>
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

    /// <summary>Switches to a state immediately.</summary>
    public void Jump(StatePlan state, double time)
    {
        EndBefore(playing.Count, 0);
        Add(state, time, 0);
        FirstSinceJump = Newest.Number;
    }

    /// <summary>Switches to a state immediately. If the state is already the newest one, it continues.</summary>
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

    /// <summary>Fades to a state. The duration is in seconds or in lengths of the new state.</summary>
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
        // Add up the elapsed time instead of subtracting from the total: rounding errors could otherwise put the entry of the new
        // state before the exit of the previous one.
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

    /// <summary>Gets whether the pose has changed because time has passed.</summary>
    public bool HasMoved =>
        playing.Count > 1 || playing.Count == 1 && Newest.State.Motion is not null && Newest.Place != posedPlace;

    /// <summary>Applies the states on top of a pose.</summary>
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

    /// <summary>
    /// Returns the state to which a transition finally leads, or null if there is none. Triggers of all conditions on the way are
    /// marked as used.
    /// </summary>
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

    /// <summary>
    /// Returns the first transition that is possible within the step, and shortens the step to the time of the transition.
    /// </summary>
    /// <param name="place">
    /// The time at which the state is left if the transition has an exit time, otherwise a negative value.
    /// </param>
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
        // Among transitions at the same time, the first one has precedence.
        if (delay > step || next is not null && delay >= step || !Holds(way))
            return;
        (next, step, place) = (way, delay, delay > 0 ? at : -1);
    }

    /// <summary>Returns the time at which the motion next reaches a position.</summary>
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

    /// <summary>Ends the first states of the list.</summary>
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
    /// Adds the clip events in a time range. The event at the end is included, but not the one at the start, because it belongs
    /// to the previous step. Only a new state has no previous step.
    /// </summary>
    void NoteEvents(AnimationClip clip, Playing state, double from, double to, double done)
    {
        double rate = Math.Abs(state.Rate);
        double low = Math.Min(from, to);
        double high = Math.Max(from, to);
        // Include one more loop at both ends, because the differences are rounded and the times are not.
        double round = state.IsLooping ? Math.Max(low < 0 ? double.MinValue : 0, Math.Ceiling(low) - 2) : 0;
        double last = state.IsLooping ? Math.Floor(high) + 1 : 0;
        // The end of a loop comes before the start of the next one.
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

    /// <summary>
    /// Reports the entry of the newest state and its state machines, and the exit of the previous state machines.
    /// </summary>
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
