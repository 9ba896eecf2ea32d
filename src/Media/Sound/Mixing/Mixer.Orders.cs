namespace Engine.Sound;

// Receives and executes the orders of the game.
partial class Mixer
{
    readonly Stack<Voice> freeVoices = [];

    /// <summary>The orders that did not fit into the queue, for example because the mixer thread is not running.</summary>
    readonly Queue<Order> pendingOrders = [];
    int voicesInUse;

    /// <summary>
    /// Returns a voice for playing a sound, or null if too many are in use. The voice returns to the pool automatically when it
    /// has ended.
    /// </summary>
    public Voice? AllocateVoice(IVoiceOwner owner)
    {
        if (voicesInUse == MaxVoices)
            return null;
        voicesInUse++;
        var voice = freeVoices.TryPop(out var reusedVoice) ? reusedVoice : new();
        voice.Owner = owner;
        (voice.Pitch, voice.Position) = (1f, 0.0);
        return voice;
    }

    /// <summary>Sends an order to the mixer thread, which executes it before the next block.</summary>
    public void Send(in Order order)
    {
        if (pendingOrders.Count > 0 || !orders.TryWrite(order))
            pendingOrders.Enqueue(order);
    }

    /// <summary>
    /// Notifies the owners of all voices that have started or ended since the last call. Must be called on the main thread.
    /// </summary>
    public void Dispatch()
    {
        while (pendingOrders.TryPeek(out Order order) && orders.TryWrite(order))
            pendingOrders.Dequeue();
        while (reports.TryRead(out Report report))
        {
            IVoiceOwner owner = report.Voice.Owner!;
            if (!report.HasEnded)
            {
                owner.OnVoiceStarted(report.Voice);
                continue;
            }
            report.Voice.Owner = null;
            voicesInUse--;
            freeVoices.Push(report.Voice);
            owner.OnVoiceEnded(report.Voice);
        }
    }

    void Execute(in Order order)
    {
        Voice voice = order.Voice;
        switch (order.Kind)
        {
            case OrderKind.Start:
                Prepare(order);
                StartVoice(voice, 0);
                break;
            case OrderKind.StartAfter:
            case OrderKind.StartOnBar:
                Prepare(order);
                ScheduleAfter(GetActiveVoice(order.Leader!), order);
                break;
            case OrderKind.EndOnBar:
                ScheduleChange(GetActiveVoice(voice), order.FadeSeconds, null);
                break;
            case OrderKind.Stay:
                Replace(ref voice.NextOnBar, null);
                voice.ChangePosition = double.PositiveInfinity;
                break;
            case OrderKind.Stop:
                Stop(voice, order.FadeSeconds, order.Curve);
                break;
            case OrderKind.Pause:
                voice.PauseRamp.SetTarget(0f, order.FadeSeconds, order.Curve);
                break;
            case OrderKind.Resume:
                voice.PauseRamp.SetTarget(1f, order.FadeSeconds, order.Curve);
                break;
            case OrderKind.Jump:
                Jump(voice, order.Source ?? voice.Source!, order.Position);
                break;
            case OrderKind.StopLooping:
                voice.Source?.StopLooping((long)voice.Position);
                break;
        }
    }

    /// <summary>Schedules a voice after another one. If the leader is already ending, the voice starts immediately.</summary>
    void ScheduleAfter(Voice leader, in Order order)
    {
        if (leader.IsDone || leader.IsStopping)
            StartSuccessor(leader, order.Voice, 0);
        else if (order.Kind == OrderKind.StartAfter)
            Replace(ref leader.NextAtEnd, order.Voice);
        else
            ScheduleChange(leader, order.FadeSeconds, order.Voice);
    }

    void Prepare(in Order order)
    {
        Voice voice = order.Voice;
        (voice.Source, voice.Position, voice.BarLength) = (order.Source, order.Position, order.BarLength);
        (voice.IsScheduled, voice.IsNew, voice.IsDone, voice.IsStopping, voice.WasAudible) = (true, true, false, false, true);
        (voice.PauseRamp, voice.JumpRamp) = (new(1f), new(1f));
        bool hasFadeIn = order is { Kind: OrderKind.Start, FadeSeconds: > 0f };
        voice.FadeRamp = new(hasFadeIn ? 0f : 1f);
        voice.FadeRamp.SetTarget(1f, order.FadeSeconds);
        (voice.PendingJump, voice.NextAtEnd, voice.NextOnBar, voice.Successor) = (null, null, null, null);
        voice.ChangePosition = double.PositiveInfinity;
        // Add waiting voices after their leader, so that both can be mixed in the same block.
        voices[voiceCount++] = voice;
    }

    /// <summary>
    /// Returns the voice that currently plays in place of the given one. The game may not know about the change yet.
    /// </summary>
    static Voice GetActiveVoice(Voice voice)
    {
        while (voice.Successor is { } next)
            voice = next;
        return voice;
    }

    static void StartVoice(Voice voice, int offset) => (voice.IsScheduled, voice.StartOffset) = (false, offset);

    /// <summary>Starts the next voice at a position within the current block.</summary>
    void StartSuccessor(Voice voice, Voice next, int offset)
    {
        voice.Successor = next;
        StartVoice(next, offset);
        reports.TryWrite(new(next, HasEnded: false));
    }

    void ScheduleChange(Voice leader, float fade, Voice? next)
    {
        Replace(ref leader.NextOnBar, next);
        leader.ChangeFadeSeconds = fade;
        leader.ChangePosition =
            leader.BarLength > 0.0
                ? Math.Ceiling((leader.Position + BarMargin * leader.Source!.Rate) / leader.BarLength) * leader.BarLength
                : leader.Position;
    }

    /// <summary>Changes to the next voice at a position within the current block.</summary>
    void ChangeVoice(Voice voice, int offset)
    {
        if (voice.NextOnBar is { Source.IsReady: false })
        {
            voice.ChangePosition += voice.BarLength;
            return;
        }
        voice.ChangePosition = double.PositiveInfinity;
        if (voice.NextOnBar is { } next)
        {
            voice.NextOnBar = null;
            StartSuccessor(voice, next, Math.Min(offset, BlockFrames - 1));
        }
        Stop(voice, voice.ChangeFadeSeconds);
    }

    void Jump(Voice voice, SampleSource source, double position)
    {
        if (voice.PendingJump is { } pendingJump && pendingJump.Source != voice.Source)
            pendingJump.Source.Close();
        voice.PendingJump = (source, position);
        if (voice.IsNew)
            FinishJump(voice);
        else
            voice.JumpRamp.SetTarget(0f);
    }

    /// <summary>Continues at the position to which the voice jumps.</summary>
    static void FinishJump(Voice voice)
    {
        var (source, position) = voice.PendingJump!.Value;
        if (source != voice.Source)
            voice.Source!.Close();
        (voice.Source, voice.Position, voice.PendingJump) = (source, position, null);
        voice.JumpRamp.SetTarget(1f);
    }

    /// <summary>
    /// Fades out a voice and then ends it. The voices that were scheduled to follow it are discarded immediately.
    /// </summary>
    void Stop(Voice voice, float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        voice.IsStopping = true;
        DiscardScheduledVoices(voice);
        voice.FadeRamp.SetTarget(0f, seconds, curve);
        if (voice.IsScheduled)
            End(voice);
    }

    void End(Voice voice)
    {
        if (voice.IsDone)
            return;
        voice.IsDone = true;
        voice.Source!.Close();
        voice.PendingJump?.Source.Close();
        DiscardScheduledVoices(voice);
    }

    void DiscardScheduledVoices(Voice voice)
    {
        Replace(ref voice.NextAtEnd, null);
        Replace(ref voice.NextOnBar, null);
    }

    void Replace(ref Voice? scheduledVoice, Voice? replacement)
    {
        if (scheduledVoice is { } discardedVoice)
            End(discardedVoice);
        scheduledVoice = replacement;
    }
}
