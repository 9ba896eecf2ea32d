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
    /// The maximum number of state changes per evaluation. Only transitions whose conditions are always met reach this number.
    /// Further transitions wait for the next evaluation.
    /// </summary>
    const int MaxStateChanges = 16;

    /// <summary>
    /// The maximum number of loops per evaluation for which events are reported. More loops only occur if the speed is wrong.
    /// </summary>
    const int MaxLoops = 1000;

    readonly ControllerPlayer owner;
    readonly List<ActiveState> activeStates = [];
    readonly Stack<ActiveState> pool = new();
    StateMachinePlan? reportedMachine;
    double appliedPosition;

    /// <summary>
    /// Whether the layer has restarted and was not evaluated since. Parameters that are set before the next evaluation still
    /// affect the initial state.
    /// </summary>
    bool hasRestarted;

    public LayerPlayer(ControllerPlayer owner, LayerPlan plan, int index)
    {
        (this.owner, Plan, Index) = (owner, plan, index);
        Weight = plan.Layer.weight;
    }

    public LayerPlan Plan { get; }
    public int Index { get; }
    public float Weight { get; set; }

    /// <summary>Gets the current state. During a transition, this is the previous state.</summary>
    public ActiveState? Current => activeStates.Count > 0 ? activeStates[0] : null;

    /// <summary>Gets the state that is fading in, or null.</summary>
    public ActiveState? Next => activeStates.Count > 1 ? Newest : null;

    /// <summary>
    /// Gets the <see cref="ActiveState.Number"/> of the first state since the last jump or restart. Pending clip events of
    /// states with lower numbers are dropped.
    /// </summary>
    public long FirstSinceJump { get; private set; }

    ActiveState Newest => activeStates[^1];

    /// <summary>Restarts with the initial state.</summary>
    public void Restart()
    {
        foreach (ActiveState activeState in activeStates)
            pool.Push(activeState);
        activeStates.Clear();
        if (Plan.Root.FindInitialState(this) is { } state)
            AddState(state, 0, 0);
        FirstSinceJump = owner.LastStateNumber;
        hasRestarted = true;
    }

    /// <summary>Reports the exit of all states and state machines whose entry was reported.</summary>
    public void ReportExits()
    {
        foreach (ActiveState activeState in activeStates)
        {
            if (activeState.IsEntryReported)
                AddEvents(
                    activeState.State.Behaviours,
                    new(0, this, activeState.Number) { State = activeState.Info, IsExit = true }
                );
            activeState.IsEntryReported = false;
        }
        for (; reportedMachine is not null; reportedMachine = reportedMachine.Parent)
            AddEvents(
                reportedMachine.Behaviours,
                new(0, this, owner.LastStateNumber) { MachineHash = reportedMachine.PathHash, IsExit = true }
            );
    }

    /// <summary>Switches to a state immediately.</summary>
    public void Jump(StatePlan state, double time)
    {
        EndFirst(activeStates.Count, 0);
        AddState(state, time, 0);
        FirstSinceJump = Newest.Number;
    }

    /// <summary>Switches to a state immediately. If the state is already the newest one, it continues.</summary>
    public void Jump(StatePlan state)
    {
        hasRestarted = false;
        if (activeStates.Count > 0 && Newest.State == state)
        {
            EndFirst(activeStates.Count - 1, 0);
            FirstSinceJump = Newest.Number;
        }
        else
            Jump(state, 0);
    }

    /// <summary>Fades to a state. The duration is in seconds or in lengths of the new state.</summary>
    public void Fade(StatePlan state, double time, double duration, bool isInLengths)
    {
        AddState(state, time, duration, isInLengths);
        if (Newest.FadeProgress >= 1)
            EndFirst(activeStates.Count - 1, 0);
    }

    public void Advance(double seconds)
    {
        if (hasRestarted)
            Restart();
        hasRestarted = false;
        if (activeStates.Count == 0)
            return;
        double remaining = Math.Abs(seconds);
        // Add up the elapsed time instead of subtracting from the total: rounding errors could otherwise put the entry of the new
        // state before the exit of the previous one.
        double elapsed = 0;
        int direction = Math.Sign(seconds);
        for (int changes = 0; ; )
        {
            ReportEntry(elapsed);
            foreach (ActiveState state in activeStates)
                state.UpdateMotion(owner.Clips, owner.Values);
            double step = remaining;
            double leaveTime = 0;
            var transition = changes < MaxStateChanges ? FindNextTransition(direction, ref step, out leaveTime) : null;
            if (ShortenToFadeEnd(ref step))
                transition = null;

            ActiveState leaving = Newest;
            foreach (ActiveState state in activeStates)
                AdvanceState(
                    state,
                    step * direction,
                    transition is not null && state == leaving && leaveTime >= 0 ? leaveTime : null,
                    elapsed
                );
            remaining -= step;
            elapsed += step;
            EndFirst(FindNewestFadedIn(), elapsed);
            if (transition is not null)
            {
                changes++;
                StartTransition(transition, elapsed);
            }
            else if (remaining <= 0)
                return;
        }
    }

    public AnimationClip[] GetClips(ActiveState? state)
    {
        if (state?.State.Motion is not { } motion)
            return [];
        state.UpdateMotion(owner.Clips, owner.Values);
        return
        [
            .. motion
                .Clips.Where((clip, i) => state.ClipWeights[i] > 0f)
                .Select(clip => owner.Clips[clip])
                .OfType<AnimationClip>(),
        ];
    }

    /// <summary>Gets whether the passage of time has changed the pose since the last call of <see cref="AddTo"/>.</summary>
    public bool HasChanged =>
        activeStates.Count > 1
        || activeStates.Count == 1 && Newest.State.Motion is not null && Newest.Position != appliedPosition;

    /// <summary>Applies the states on top of a pose.</summary>
    public void AddTo(Pose pose, bool fromStart)
    {
        if (activeStates.Count == 0 || Weight <= 0f)
            return;
        appliedPosition = activeStates[0].Position;
        AnimatorLayer layer = Plan.Layer;
        if (pose.IsEmpty && Weight == 1f && !layer.additive && layer.mask is null)
        {
            AddClips(pose, fromStart);
            return;
        }
        Pose layerPose = pose.TemporaryPose;
        layerPose.Clear();
        AddClips(layerPose, fromStart);
        if (layer.additive)
        {
            Pose startPose = layerPose.TemporaryPose;
            startPose.Clear();
            AddClips(startPose, fromStart: true);
            pose.AddDifference(startPose, layerPose, Weight, layer.mask);
        }
        else
            pose.Overlay(layerPose, Weight, layer.mask);
    }

    void AddClips(Pose pose, bool fromStart)
    {
        double remaining = 1;
        for (int i = activeStates.Count - 1; i >= 0 && remaining > 0; i--)
        {
            ActiveState state = activeStates[i];
            double weight = i == 0 ? remaining : remaining * state.FadeProgress;
            remaining -= weight;
            if (state.State.Motion is not { } motion || weight <= 0)
                continue;
            for (int c = 0; c < motion.Clips.Length; c++)
                if (state.ClipWeights[c] > 0f && owner.Clips[motion.Clips[c]] is { } clip)
                    pose.Add(clip, fromStart ? 0 : state.Position, (float)weight * state.ClipWeights[c]);
        }
    }

    public bool AreConditionsMet(TransitionPlan transition)
    {
        foreach (ref readonly ConditionPlan condition in transition.Conditions.AsSpan())
            if (!condition.IsMet(owner.GetValue(Index, condition.Parameter)))
                return false;
        return true;
    }

    /// <summary>
    /// Returns the state to which a transition finally leads, or null if there is none. The transition can lead through several
    /// state machines. The triggers in all conditions on the way are marked as used.
    /// </summary>
    public StatePlan? FindTargetState(TransitionPlan transition)
    {
        if (owner.TransitionDepth > MaxStateChanges)
            return null;
        foreach (ref readonly ConditionPlan condition in transition.Conditions.AsSpan())
            owner.MarkUsed(Index, condition.Parameter);
        owner.TransitionDepth++;
        try
        {
            if (transition.Target is StatePlan state)
                return state;
            var machine = (StateMachinePlan)transition.Target;
            if (!transition.IsExit)
                return machine.FindInitialState(this);
            foreach (TransitionPlan exit in machine.Exit)
                if (AreConditionsMet(exit) && FindTargetState(exit) is { } next)
                    return next;
            return (machine.Parent ?? machine).FindInitialState(this);
        }
        finally
        {
            owner.TransitionDepth--;
        }
    }

    /// <summary>
    /// Returns the first transition that is possible within a time step, and shortens the step to the time of the transition.
    /// </summary>
    /// <param name="leaveTime">
    /// The <see cref="ActiveState.Time"/> at which the state is left, or -1 if the transition starts immediately or there is
    /// none.
    /// </param>
    TransitionPlan? FindNextTransition(int direction, ref double step, out double leaveTime)
    {
        TransitionPlan? next = null;
        leaveTime = -1;
        foreach (TransitionPlan transition in Plan.AnyState)
            if (transition.Transition.restarts || !IsCurrent(transition.Target))
                CheckTransition(transition, direction, ref next, ref step, ref leaveTime);
        foreach (TransitionPlan transition in Newest.State.Transitions)
            CheckTransition(transition, direction, ref next, ref step, ref leaveTime);
        return next;
    }

    void CheckTransition(
        TransitionPlan transition,
        int direction,
        ref TransitionPlan? next,
        ref double step,
        ref double leaveTime
    )
    {
        double exitTime = transition.Transition.exitTime;
        double delay = 0;
        if (exitTime >= 0)
        {
            exitTime = FindNextTime(exitTime);
            if (exitTime > Newest.Time && !(direction * Newest.Rate > 0))
                return;
            delay = exitTime > Newest.Time ? (exitTime - Newest.Time) / Newest.Rate : 0;
        }
        // Among transitions at the same time, the first one has precedence.
        if (delay > step || next is not null && delay >= step || !AreConditionsMet(transition))
            return;
        (next, step, leaveTime) = (transition, delay, delay > 0 ? exitTime : -1);
    }

    /// <summary>
    /// Returns the <see cref="ActiveState.Time"/> at which the newest state next reaches a position in its motion.
    /// </summary>
    double FindNextTime(double position)
    {
        double time = Newest.Time;
        if (!Newest.IsLooping || position >= 1)
            return position;
        double loops = Math.Floor(time - position);
        return Newest.IsNew && position + loops == time ? time : position + loops + 1;
    }

    bool IsCurrent(object target) =>
        target is StatePlan state ? state == Newest.State : ((StateMachinePlan)target).Contains(Newest.State.Machine);

    bool ShortenToFadeEnd(ref double step)
    {
        bool isShortened = false;
        for (int i = 1; i < activeStates.Count; i++)
        {
            double remaining = (1 - activeStates[i].FadeProgress) * activeStates[i].FadeDuration;
            if (remaining >= step)
                continue;
            step = remaining;
            isShortened = true;
        }
        return isShortened;
    }

    int FindNewestFadedIn()
    {
        for (int i = activeStates.Count - 1; i > 0; i--)
            if (activeStates[i].FadeProgress > 1 - 1e-9)
                return i;
        return 0;
    }

    void StartTransition(TransitionPlan transition, double elapsed)
    {
        if (FindTargetState(transition) is not { } state)
            return;
        double seconds = transition.Transition.duration * (transition.Transition.relative ? Newest.Length : 1);
        AddState(state, transition.Transition.offset, seconds);
        if (Newest.FadeProgress >= 1)
            EndFirst(activeStates.Count - 1, elapsed);
    }

    void AddState(StatePlan state, double time, double fadeDuration, bool isInLengths = false)
    {
        if (!pool.TryPop(out var activeState))
            activeState = new();
        activeState.Start(state, time, ++owner.LastStateNumber);
        activeState.UpdateMotion(owner.Clips, owner.Values);
        activeState.FadeIn(activeStates.Count == 0 ? 0 : fadeDuration * (isInLengths ? activeState.Length : 1));
        activeStates.Add(activeState);
        hasRestarted = false;
        owner.Version++;
    }

    /// <summary>Ends the given number of states, starting with the oldest.</summary>
    void EndFirst(int count, double elapsed)
    {
        if (count == 0)
            return;
        for (int i = 0; i < count; i++)
        {
            ActiveState activeState = activeStates[i];
            if (activeState.IsEntryReported)
                AddEvents(
                    activeState.State.Behaviours,
                    new(elapsed, this, activeState.Number) { State = activeState.Info, IsExit = true }
                );
            pool.Push(activeState);
        }
        activeStates.RemoveRange(0, count);
        owner.Version++;
    }

    void AdvanceState(ActiveState state, double seconds, double? targetTime, double elapsed)
    {
        double from = state.Time;
        if (seconds < 0 && !state.IsLooping)
            from = Math.Min(from, 1);
        double time = targetTime ?? from + seconds * state.Rate;
        if (time < 0 && !state.IsLooping)
            time = 0;
        if (state.State.Motion is { } motion)
            for (int i = 0; i < motion.Clips.Length; i++)
                if (state.ClipWeights[i] > 0f && owner.Clips[motion.Clips[i]] is { EventList.Count: > 0 } clip)
                    AddClipEvents(clip, state, from, time, elapsed);
        state.Time = time;
        state.IsNew = false;
        if (state.FadeProgress < 1)
            state.FadeProgress = Math.Min(1, state.FadeProgress + Math.Abs(seconds) / state.FadeDuration);
    }

    /// <summary>
    /// Adds the clip events in a time range. Events exactly at the end are included. Events exactly at the start belong to the
    /// previous step, so they are only included for a new state.
    /// </summary>
    void AddClipEvents(AnimationClip clip, ActiveState state, double from, double to, double elapsed)
    {
        double rate = Math.Abs(state.Rate);
        double low = Math.Min(from, to);
        double high = Math.Max(from, to);
        // Include one more loop at both ends, because the differences are rounded and the times are not.
        double loop = state.IsLooping ? Math.Max(low < 0 ? double.MinValue : 0, Math.Ceiling(low) - 2) : 0;
        double lastLoop = state.IsLooping ? Math.Floor(high) + 1 : 0;
        // The end of a loop comes before the start of the next one.
        for (int remaining = (int)Math.Min(lastLoop - loop, MaxLoops); remaining >= 0; remaining--, loop++)
            foreach (AnimationEvent animationEvent in clip.EventList)
            {
                double position = clip.length > 0f ? Math.Clamp(animationEvent.time / clip.length, 0f, 1f) : 0;
                double eventTime = loop + (state.PlaysBackward ? 1 - position : position);
                if (eventTime < low || eventTime > high || eventTime == from && !state.IsNew)
                    continue;
                double delay = rate > 0 ? Math.Abs(eventTime - from) / rate : 0;
                owner.Events.Add(new(elapsed + delay, this, state.Number) { Event = animationEvent });
            }
    }

    /// <summary>
    /// Reports the entry of the newest state and its state machines, and the exit of the state machines that were left.
    /// </summary>
    void ReportEntry(double elapsed)
    {
        ActiveState newest = Newest;
        if (newest.IsEntryReported)
            return;
        StateMachinePlan machine = newest.State.Machine;
        for (var current = reportedMachine; current is not null && !current.Contains(machine); current = current.Parent)
            AddEvents(current.Behaviours, new(elapsed, this, newest.Number) { MachineHash = current.PathHash, IsExit = true });
        ReportMachineEntries(machine, elapsed);
        reportedMachine = machine;
        newest.IsEntryReported = true;
        AddEvents(newest.State.Behaviours, new(elapsed, this, newest.Number) { State = newest.Info });
    }

    void ReportMachineEntries(StateMachinePlan machine, double elapsed)
    {
        if (reportedMachine is not null && machine.Contains(reportedMachine))
            return;
        if (machine.Parent is { } parent)
            ReportMachineEntries(parent, elapsed);
        AddEvents(machine.Behaviours, new(elapsed, this, Newest.Number) { MachineHash = machine.PathHash });
    }

    void AddEvents(Range behaviours, QueuedEvent queuedEvent)
    {
        var (first, count) = behaviours.GetOffsetAndLength(owner.Behaviours.Length);
        for (int i = 0; i < count; i++)
            owner.Events.Add(queuedEvent with { Behaviour = owner.Behaviours[first + i] });
    }
}
