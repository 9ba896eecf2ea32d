namespace Engine.Sound;

// What the game says, and how it is carried out.
partial class Mixer
{
    readonly Stack<Voice> free = [];

    /// <summary>Orders that had no room in the queue, because nobody mixes at the moment.</summary>
    readonly Queue<Order> late = [];
    int taken;

    /// <summary>A voice to play a sound with; null when there are too many. It comes back by itself when it has ended.</summary>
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

    /// <summary>Tells the mixer's thread, which carries it out with the next block.</summary>
    public void Tell(in Order order)
    {
        if (late.Count > 0 || !orders.TryWrite(order))
            late.Enqueue(order);
    }

    /// <summary>Tells the owners of voices what has happened since the last call.</summary>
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

    /// <summary>Nobody waits for a voice that is on its way out already.</summary>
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
        // Whoever waits for another one stands behind it, so that both have their turn in the same block.
        playing[count++] = voice;
    }

    /// <summary>Who plays now what a voice began: another one may have taken over without the game knowing yet.</summary>
    static Voice Latest(Voice voice)
    {
        while (voice.Successor is { } next)
            voice = next;
        return voice;
    }

    static void Begin(Voice voice, int offset) => (voice.IsWaiting, voice.Offset) = (false, offset);

    /// <summary>Lets the next voice take over in the middle of a block.</summary>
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

    /// <summary>A voice has come to where it gives way to another, in the middle of a block.</summary>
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

    /// <summary>Goes on where the voice was told to jump to.</summary>
    static void Land(Voice voice)
    {
        var (source, at) = voice.Jump!.Value;
        if (source != voice.Source)
            voice.Source!.Close();
        (voice.Source, voice.At, voice.Jump) = (source, at, null);
        voice.Cut.To(1f);
    }

    /// <summary>Those who waited for the voice will not come either, however long it takes to fade out.</summary>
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
