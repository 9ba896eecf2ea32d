namespace Engine.Sound;

// Receives and executes the orders of the game.
partial class Mixer
{
    readonly Stack<Voice> free = [];

    /// <summary>The orders that did not fit into the queue because the mixer thread is not running.</summary>
    readonly Queue<Order> late = [];
    int taken;

    /// <summary>
    /// Returns a voice for playing a sound, or null if too many are in use. The voice returns to the pool automatically when it
    /// has ended.
    /// </summary>
    public Voice? Take(IVoiceOwner owner)
    {
        if (taken == MostVoices)
            return null;
        taken++;
        var voice = free.TryPop(out var used) ? used : new();
        voice.Owner = owner;
        (voice.Pitch, voice.At) = (1f, 0.0);
        return voice;
    }

    /// <summary>Sends an order to the mixer thread, which executes it before the next block.</summary>
    public void Tell(in Order order)
    {
        if (late.Count > 0 || !orders.TryWrite(order))
            late.Enqueue(order);
    }

    /// <summary>Notifies the owners of voices about all events since the last call. Must be called on the main thread.</summary>
    public void Dispatch()
    {
        while (late.TryPeek(out Order order) && orders.TryWrite(order))
            late.Dequeue();
        while (reports.TryRead(out Report report))
        {
            IVoiceOwner owner = report.Voice.Owner!;
            if (!report.HasEnded)
            {
                owner.OnVoiceStarted(report.Voice);
                continue;
            }
            report.Voice.Owner = null;
            taken--;
            free.Push(report.Voice);
            owner.OnVoiceEnded(report.Voice);
        }
    }

    void Carry(in Order order)
    {
        Voice voice = order.Voice;
        switch (order.Kind)
        {
            case OrderKind.Start:
                Prepare(order);
                Begin(voice, 0);
                break;
            case OrderKind.StartAfter:
            case OrderKind.StartOnBar:
                Prepare(order);
                Follow(Latest(order.Leader!), order);
                break;
            case OrderKind.EndOnBar:
                PlanChange(Latest(voice), order.Seconds, null);
                break;
            case OrderKind.Stay:
                Replace(ref voice.OnBar, null);
                voice.ChangesAt = double.PositiveInfinity;
                break;
            case OrderKind.Stop:
                Stop(voice, order.Seconds, order.Curve);
                break;
            case OrderKind.Pause:
                voice.Hold.To(0f, order.Seconds, order.Curve);
                break;
            case OrderKind.Resume:
                voice.Hold.To(1f, order.Seconds, order.Curve);
                break;
            case OrderKind.Jump:
                Jump(voice, order.Source ?? voice.Source!, order.At);
                break;
            case OrderKind.StopLooping:
                voice.Source?.StopLooping((long)voice.At);
                break;
        }
    }

    /// <summary>Schedules a voice after another one. If the leader is already ending, the voice starts immediately.</summary>
    void Follow(Voice leader, in Order order)
    {
        if (leader.IsDone || leader.IsStopping)
            HandOver(leader, order.Voice, 0);
        else if (order.Kind == OrderKind.StartAfter)
            Replace(ref leader.AtEnd, order.Voice);
        else
            PlanChange(leader, order.Seconds, order.Voice);
    }

    void Prepare(in Order order)
    {
        Voice voice = order.Voice;
        (voice.Source, voice.At, voice.Bar) = (order.Source, order.At, order.Bar);
        (voice.IsWaiting, voice.IsFresh, voice.IsDone, voice.IsStopping, voice.WasAudible) = (true, true, false, false, true);
        (voice.Hold, voice.Cut) = (new(1f), new(1f));
        bool fadesIn = order is { Kind: OrderKind.Start, Seconds: > 0f };
        voice.Fade = new(fadesIn ? 0f : 1f);
        voice.Fade.To(1f, order.Seconds);
        (voice.Jump, voice.AtEnd, voice.OnBar, voice.Successor) = (null, null, null, null);
        voice.ChangesAt = double.PositiveInfinity;
        // Add waiting voices after their leader, so that both can be mixed in the same block.
        playing[count++] = voice;
    }

    /// <summary>
    /// Returns the voice that currently plays in place of the given one. The game may not know about the change yet.
    /// </summary>
    static Voice Latest(Voice voice)
    {
        while (voice.Successor is { } next)
            voice = next;
        return voice;
    }

    static void Begin(Voice voice, int offset) => (voice.IsWaiting, voice.Offset) = (false, offset);

    /// <summary>Starts the next voice at a position within the current block.</summary>
    void HandOver(Voice voice, Voice next, int offset)
    {
        voice.Successor = next;
        Begin(next, offset);
        reports.TryWrite(new(next, HasEnded: false));
    }

    void PlanChange(Voice leader, float fade, Voice? next)
    {
        Replace(ref leader.OnBar, next);
        leader.ChangeFade = fade;
        leader.ChangesAt =
            leader.Bar > 0.0 ? Math.Ceiling((leader.At + BarMargin * leader.Source!.Rate) / leader.Bar) * leader.Bar : leader.At;
    }

    /// <summary>Changes to the next voice at a position within the current block.</summary>
    void Change(Voice voice, int offset)
    {
        if (voice.OnBar is { Source.IsReady: false })
        {
            voice.ChangesAt += voice.Bar;
            return;
        }
        voice.ChangesAt = double.PositiveInfinity;
        if (voice.OnBar is { } next)
        {
            voice.OnBar = null;
            HandOver(voice, next, Math.Min(offset, BlockFrames - 1));
        }
        Stop(voice, voice.ChangeFade);
    }

    void Jump(Voice voice, SampleSource source, double at)
    {
        if (voice.Jump is { } other && other.Source != voice.Source)
            other.Source.Close();
        voice.Jump = (source, at);
        if (voice.IsFresh)
            Land(voice);
        else
            voice.Cut.To(0f);
    }

    /// <summary>Continues at the position to which the voice jumps.</summary>
    static void Land(Voice voice)
    {
        var (source, at) = voice.Jump!.Value;
        if (source != voice.Source)
            voice.Source!.Close();
        (voice.Source, voice.At, voice.Jump) = (source, at, null);
        voice.Cut.To(1f);
    }

    /// <summary>Stops a voice. Voices that were scheduled after it are discarded, even while it fades out.</summary>
    void Stop(Voice voice, float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        voice.IsStopping = true;
        DropFollowers(voice);
        voice.Fade.To(0f, seconds, curve);
        if (voice.IsWaiting)
            End(voice);
    }

    void End(Voice voice)
    {
        if (voice.IsDone)
            return;
        voice.IsDone = true;
        voice.Source!.Close();
        voice.Jump?.Source.Close();
        DropFollowers(voice);
    }

    void DropFollowers(Voice voice)
    {
        Replace(ref voice.AtEnd, null);
        Replace(ref voice.OnBar, null);
    }

    void Replace(ref Voice? waiting, Voice? other)
    {
        if (waiting is { } unwanted)
            End(unwanted);
        waiting = other;
    }
}
