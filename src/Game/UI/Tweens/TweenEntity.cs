using Engine;

namespace VoskEngine;

/// <summary>Called by a tween at the end of a loop or in each frame.</summary>
public delegate void TweenCallBack();

/// <summary>Starts the next tween of a chain and returns it.</summary>
public delegate TweenEntity? TweenEntityCallBack();

/// <summary>
/// A tween of <see cref="VoskTween"/>. An object of this base class only waits. All members can be changed while the tween runs.
/// </summary>
[ScriptApi]
public class TweenEntity
{
    public TweenEnum TweenEnum = TweenEnum.Custom;

    /// <summary>The instance ID of the target, or the tween's own number if it has no target.</summary>
    public int Key;

    /// <summary>The start of the current loop in seconds of game time.</summary>
    public double StartTime;

    /// <summary>The end of the current loop in seconds of game time.</summary>
    public double EndTime;

    /// <summary>The start of the current loop in seconds of unscaled time, which continues while the game is paused.</summary>
    public double UnScaledStartTime;

    /// <summary>The end of the current loop in seconds of unscaled time.</summary>
    public double UnScaledEndTime;

    /// <summary>The duration of a loop in seconds.</summary>
    public float DelaydTime;

    /// <summary>Whether the tween uses unscaled time, which continues while the game is paused.</summary>
    public bool TimeUnScaled;

    /// <summary>The number of remaining loops, including the current one. With 0 or less, the tween repeats endlessly.</summary>
    public int LoopCount = 1;

    /// <summary>Whether the direction alternates. A loop runs backward if <see cref="LoopCount"/> is even.</summary>
    public bool IsPingPong;

    /// <summary>Called at the end of each loop, unless the target was destroyed.</summary>
    public TweenCallBack? CompleteCallBack;

    /// <summary>Called in each frame.</summary>
    public TweenCallBack? OnUpdate;

    /// <summary>The easing curve, or null for a linear tween. Tweens of texts ignore it.</summary>
    public AnimationCurve? AnimationCurve;

    /// <summary>The tweens that follow this one, one after the other.</summary>
    public Queue<TweenEntityCallBack?>? TweenQueue;

    [NoVAzaviz]
    public TweenEntity() { }

    /// <summary>Gets whether the target still exists.</summary>
    internal virtual bool HasTarget => true;

    /// <summary>Gets or sets whether the tween is updated in each frame.</summary>
    internal bool IsRegistered { get; set; }

    /// <summary>
    /// Marks the tween as ended and removes its callbacks. Otherwise a script that stores the tween and is called by it could
    /// never be freed.
    /// </summary>
    internal void MarkEnded()
    {
        IsRegistered = false;
        CompleteCallBack = OnUpdate = null;
    }

    /// <summary>Stops the tween and cancels the tweens that follow. Each of those is started and immediately stopped.</summary>
    public void Kill()
    {
        VoskTween.StopTween(this);
        while (TweenQueue is not null && TweenQueue.TryDequeue(out TweenEntityCallBack? next))
            next?.Invoke()?.Kill();
    }

    /// <summary>Adds a tween that starts when this one has ended.</summary>
    public void AddQueue(TweenEntityCallBack? entityCallBack) => (TweenQueue ??= new()).Enqueue(entityCallBack);

    /// <summary>Starts the next tween in the queue.</summary>
    public void Finish()
    {
        if (TweenQueue is not null && TweenQueue.TryDequeue(out TweenEntityCallBack? next) && next?.Invoke() is { } nextTween)
            nextTween.TweenQueue = TweenQueue;
    }

    /// <summary>Starts a new loop with a duration in seconds.</summary>
    public void InitTime(float delayed)
    {
        (StartTime, UnScaledStartTime) = (Time.time, Time.unscaledTime);
        (EndTime, UnScaledEndTime) = (StartTime + delayed, UnScaledStartTime + delayed);
        DelaydTime = delayed;
    }

    public bool IsEndTime() => RemainingTime <= 0.0;

    /// <summary>
    /// Returns the completed fraction of the loop from 0 to 1, or the remaining fraction if the loop runs backward.
    /// </summary>
    public float GetProgress()
    {
        float remaining = DelaydTime > 0f ? (float)(RemainingTime / DelaydTime) : 0f;
        return IsPingPong && LoopCount % 2 == 0 ? remaining : 1f - remaining;
    }

    /// <summary>Returns the progress after the easing curve was applied.</summary>
    public float GetCurveValue() => AnimationCurve is null ? GetProgress() : AnimationCurve.Evaluate(GetProgress());

    double RemainingTime => TimeUnScaled ? UnScaledEndTime - Time.unscaledTime : EndTime - Time.time;

    /// <summary>Sets the target to a point between the start value (0) and the end value (1).</summary>
    internal virtual void Apply(float progress) { }

    /// <summary>Sets the target exactly to the end value.</summary>
    internal virtual void ApplyEnd() { }
}
