using Engine.Events;

namespace Engine.Tweens;

/// <summary>
/// Something that moves by itself from where it is to an end, which it reaches exactly however long the last frame was. It begins
/// to move with the next frame, from where it stands then. When its target is destroyed it ends without a word.
/// </summary>
/// <remarks>
/// Tweens can be started, ended and restarted at any time, also inside their own callbacks. Several can run on one target; where
/// they disagree the one that was started last is seen.
/// </remarks>
[ScriptApi]
public abstract class Tween : IRepeatable
{
    readonly double duration;
    readonly Ease ease;
    readonly bool unscaled;
    readonly Action? completed;
    double elapsed;
    int heldFrame;
    bool hasBegun;
    State state;

    protected Tween(Object target, in TweenSettings settings)
    {
        this.target = target;
        duration = settings.Duration > 0f ? settings.Duration : 0.0;
        ease = settings.Ease;
        unscaled = settings.Unscaled;
        completed = settings.Completed;
    }

    /// <summary>The object that it moves, or for whose sake it moves something.</summary>
    public Object target { get; }

    /// <summary>True until it has reached its end or was killed, while it is paused too.</summary>
    public bool isAlive => state != State.Ended && target.Exists();

    public bool isPaused => state == State.Paused;

    [NoVAzaviz]
    public bool IsOver => state == State.Ended;

    internal bool IsUnscaled => unscaled;

    /// <summary>The other tweens of the same target.</summary>
    internal Tween? Next { get; set; }
    internal Tween? Previous { get; set; }

    /// <summary>It stands in the list of those that run, perhaps only to be taken out of it.</summary>
    internal bool IsListed { get; set; }

    public void Pause()
    {
        if (state == State.Running)
            state = State.Paused;
    }

    /// <summary>Goes on after a pause.</summary>
    public void Play()
    {
        if (state != State.Paused)
            return;
        state = State.Running;
        heldFrame = Time.frameCount;
    }

    /// <summary>Ends it where it is; its callback is not called.</summary>
    public void Kill()
    {
        if (state == State.Ended)
            return;
        state = State.Ended;
        RunningTweens.Leave(this);
    }

    /// <summary>Begins anew from where it began the first time.</summary>
    public void Restart()
    {
        if (!target.Exists())
            return;
        if (state == State.Ended)
            RunningTweens.Join(this);
        state = State.Running;
        elapsed = RunningTweens.LeftOver(unscaled);
        Rewind();
        heldFrame = Time.frameCount;
    }

    /// <summary>Puts it under way for the first time.</summary>
    [NoVAzaviz]
    public Tween Begin()
    {
        state = State.Ended;
        Restart();
        return this;
    }

    /// <summary>Moves on by a frame.</summary>
    internal void Step(float delta)
    {
        if (!target.Exists())
            Kill();
        // What was started in this frame, or held up to it, has not been under way yet.
        if (state != State.Running || heldFrame == Time.frameCount)
            return;
        if (!hasBegun)
            ReadStart();
        hasBegun = true;
        elapsed += delta;
        if (elapsed < duration)
        {
            Apply(ease.Evaluate((float)(elapsed / duration)));
            return;
        }
        Apply(1f);
        // Whoever heard of that may have ended it, held it up or begun it anew.
        if (!isAlive || state != State.Running || heldFrame == Time.frameCount)
            return;
        Kill();
        if (completed is null)
            return;
        RunningTweens.SetLeftOver(elapsed - duration);
        Listeners.Call(completed);
        RunningTweens.SetLeftOver(0.0);
    }

    /// <summary>Notes where the target is when it begins to move.</summary>
    protected abstract void ReadStart();

    /// <summary>Forgets what it has told on the way.</summary>
    protected virtual void Rewind() { }

    /// <summary>Puts the target at a share of the way, which can lie beyond either end.</summary>
    protected abstract void Apply(float share);

    enum State : byte
    {
        Ended,
        Running,
        Paused,
    }
}

/// <summary>What all kinds of tweens have in common.</summary>
public readonly record struct TweenSettings(float Duration, Ease Ease, bool Unscaled, Action? Completed);
