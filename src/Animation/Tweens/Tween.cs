using Engine.Events;

namespace Engine.Tweens;

/// <summary>
/// Moves or changes an object from its current state to a target state over time. The target state is always reached exactly,
/// however long the last frame was. The movement starts in the next frame, from the state that the object has then. If the object
/// is destroyed, the tween ends without calling its callback.
/// </summary>
/// <remarks>
/// Tweens can be started, stopped and restarted at any time, including in their own callbacks. An object can have several tweens.
/// If they change the same value, the last started one has precedence.
/// </remarks>
[ScriptApi]
public abstract class Tween : IRepeatable
{
    readonly double duration;
    readonly Ease ease;
    readonly bool isUnscaled;
    readonly Action? completed;
    double elapsed;
    int resumeFrame;
    bool hasStarted;
    State state;

    protected Tween(Object target, in TweenSettings settings)
    {
        this.target = target;
        duration = settings.Duration > 0f ? settings.Duration : 0.0;
        ease = settings.Ease;
        isUnscaled = settings.Unscaled;
        completed = settings.Completed;
    }

    /// <summary>Gets the object to which the tween belongs. Usually, this is the object that the tween changes.</summary>
    public Object target { get; }

    /// <summary>Gets whether the tween has neither reached its end nor been stopped. A paused tween is alive.</summary>
    public bool isAlive => state != State.Ended && target.Exists();

    public bool isPaused => state == State.Paused;

    [NoVAzaviz]
    public bool IsOver => state == State.Ended;

    internal bool IsUnscaled => isUnscaled;

    /// <summary>Gets or sets the next tween of the same object.</summary>
    internal Tween? Next { get; set; }
    internal Tween? Previous { get; set; }

    /// <summary>
    /// Gets or sets whether the list of running tweens contains this tween. An ended tween remains in the list until the next
    /// cleanup.
    /// </summary>
    internal bool IsListed { get; set; }

    public void Pause()
    {
        if (state == State.Running)
            state = State.Paused;
    }

    /// <summary>Continues the tween after a pause.</summary>
    public void Play()
    {
        if (state != State.Paused)
            return;
        state = State.Running;
        resumeFrame = Time.frameCount;
    }

    /// <summary>Stops the tween at its current value without calling its callback.</summary>
    public void Kill()
    {
        if (state == State.Ended)
            return;
        state = State.Ended;
        TweenUpdater.Remove(this);
    }

    /// <summary>
    /// Restarts the tween. The movement begins with the state that the object had when the tween first started to move.
    /// </summary>
    public void Restart()
    {
        if (!target.Exists())
            return;
        if (state == State.Ended)
            TweenUpdater.Add(this);
        state = State.Running;
        elapsed = TweenUpdater.GetOvershoot(isUnscaled);
        ResetProgress();
        resumeFrame = Time.frameCount;
    }

    /// <summary>Starts the tween for the first time.</summary>
    [NoVAzaviz]
    public Tween Begin()
    {
        state = State.Ended;
        Restart();
        return this;
    }

    internal void Advance(float delta)
    {
        if (!target.Exists())
            Kill();
        // A tween that was started or continued in this frame starts to move in the next one.
        if (state != State.Running || resumeFrame == Time.frameCount)
            return;
        if (!hasStarted)
            ReadStart();
        hasStarted = true;
        elapsed += delta;
        if (elapsed < duration)
        {
            Apply(ease.Evaluate((float)(elapsed / duration)));
            return;
        }
        Apply(1f);
        // A listener may have stopped, paused or restarted the tween.
        if (!isAlive || state != State.Running || resumeFrame == Time.frameCount)
            return;
        Kill();
        if (completed is null)
            return;
        TweenUpdater.SetOvershoot(elapsed - duration);
        Listeners.Call(completed);
        TweenUpdater.SetOvershoot(0.0);
    }

    /// <summary>Stores the state of the object when the tween starts to move.</summary>
    protected abstract void ReadStart();

    /// <summary>
    /// Called when the tween starts or restarts. Subclasses that report their progress to listeners reset it here.
    /// </summary>
    protected virtual void ResetProgress() { }

    /// <summary>
    /// Sets the object to a state between start and end. The value is 0 at the start and 1 at the end, and can exceed this range.
    /// </summary>
    protected abstract void Apply(float progress);

    enum State : byte
    {
        Ended,
        Running,
        Paused,
    }
}

/// <summary>The settings that all tweens have in common.</summary>
public readonly record struct TweenSettings(float Duration, Ease Ease, bool Unscaled, Action? Completed);
