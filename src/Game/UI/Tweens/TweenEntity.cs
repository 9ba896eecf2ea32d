using Engine;

namespace VoskEngine;

/// <summary>What a tween calls at the end of a loop, or in every frame.</summary>
public delegate void TweenCallBack();

/// <summary>Starts the next tween of a chain and returns it.</summary>
public delegate TweenEntity? TweenEntityCallBack();

/// <summary>
/// One tween of <see cref="VoskTween"/>; by itself it only waits. All of it may be changed while it runs.
/// </summary>
[ScriptApi]
public class TweenEntity
{
    public TweenEnum TweenEnum = TweenEnum.Custom;

    /// <summary>The id of the target, or the tween's own number if it has none.</summary>
    public int Key;

    /// <summary>When the present loop began, in seconds of game time.</summary>
    public double StartTime;

    /// <inheritdoc cref="StartTime"/>
    public double EndTime;

    /// <summary>When it began on the clock, which goes on while the game is paused.</summary>
    public double UnScaledStartTime;

    /// <inheritdoc cref="UnScaledStartTime"/>
    public double UnScaledEndTime;

    /// <summary>The seconds that a loop takes.</summary>
    public float DelaydTime;

    /// <summary>It goes by the clock, not by game time.</summary>
    public bool TimeUnScaled;

    /// <summary>The loops that are left, with the present one; 0 or less for no end.</summary>
    public int LoopCount = 1;

    /// <summary>It runs backwards while the number of loops that are left is even.</summary>
    public bool IsPingPong;

    /// <summary>Called at the end of each loop.</summary>
    public TweenCallBack? CompleteCallBack;

    /// <summary>Called in each frame.</summary>
    public TweenCallBack? OnUpdate;

    /// <summary>Without it the tween is even.</summary>
    public AnimationCurve? AnimationCurve;

    /// <summary>What is started after it, one after the other.</summary>
    public Queue<TweenEntityCallBack?>? TweenQueue;

    [NoVAzaviz]
    public TweenEntity() { }

    /// <summary>What it changes is still there.</summary>
    internal virtual bool HasTarget => true;

    /// <summary>It is one of those that are moved on.</summary>
    internal bool IsRegistered { get; set; }

    /// <summary>Nobody moves it on any more. A script that keeps the tween and is called by it could otherwise never be freed.</summary>
    internal void End()
    {
        IsRegistered = false;
        CompleteCallBack = OnUpdate = null;
    }

    /// <summary>Ends the tween and what was to follow it: each of those is started and ended at once.</summary>
    public void Kill()
    {
        VoskTween.StopTween(this);
        while (TweenQueue is not null && TweenQueue.TryDequeue(out TweenEntityCallBack? next))
            next?.Invoke()?.Kill();
    }

    /// <summary>Has another tween follow when this one has ended.</summary>
    public void AddQueue(TweenEntityCallBack? entityCallBack) => (TweenQueue ??= new()).Enqueue(entityCallBack);

    /// <summary>Starts what follows the tween.</summary>
    public void Finish()
    {
        if (TweenQueue is not null && TweenQueue.TryDequeue(out TweenEntityCallBack? next) && next?.Invoke() is { } started)
            started.TweenQueue = TweenQueue;
    }

    /// <summary>Lets a loop begin now.</summary>
    public void InitTime(float delayed)
    {
        (StartTime, UnScaledStartTime) = (Time.time, Time.unscaledTime);
        (EndTime, UnScaledEndTime) = (StartTime + delayed, UnScaledStartTime + delayed);
        DelaydTime = delayed;
    }

    public bool IsEndTime() => Left <= 0.0;

    /// <summary>The part of the loop that is over, or when it runs backwards the part that is left.</summary>
    public float GetProgress()
    {
        float left = DelaydTime > 0f ? (float)(Left / DelaydTime) : 0f;
        return IsPingPong && LoopCount % 2 == 0 ? left : 1f - left;
    }

    /// <summary>How far the target is on its way.</summary>
    public float GetCurveValue() => AnimationCurve is null ? GetProgress() : AnimationCurve.Evaluate(GetProgress());

    double Left => TimeUnScaled ? UnScaledEndTime - Time.unscaledTime : EndTime - Time.time;

    /// <summary>Puts the target at a part of its way.</summary>
    internal virtual void Show(float part) { }

    /// <summary>Puts it exactly at the end.</summary>
    internal virtual void ShowEnd() { }
}
