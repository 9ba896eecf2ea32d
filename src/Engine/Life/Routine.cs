using System.Collections;
using Engine.Events;

namespace Engine;

/// <summary>
/// A method that runs over several frames. The method is an iterator that yields the conditions to wait for (see
/// <see cref="Wait"/>). The routine ends early if it is stopped, or if the object that started it is deactivated or destroyed.
/// </summary>
[ScriptApi]
public sealed class Routine
{
    /// <summary>The running iterator on top, and below it the iterators that wait for its end.</summary>
    readonly Stack<IEnumerator> iterators = new();
    readonly Component owner;
    readonly Action? onDeactivated;
    ResumePoint resumePoint;
    double resumeTime;
    bool usesRealTime;
    int lastFrame;
    Routine? awaitedRoutine;
    bool isStepping;
    bool wasDeactivated;

    internal Routine(Component owner, IEnumerator body, Action? onDeactivated)
    {
        (this.owner, this.onDeactivated) = (owner, onDeactivated);
        iterators.Push(body);
    }

    /// <summary>Gets whether the routine has completed, was stopped or has failed with an exception.</summary>
    public bool isDone { get; private set; }

    internal Component Owner => owner;

    double Now => usesRealTime ? Time.realtimeSinceStartup - Time.pausedTime : Time.time;

    public void Stop()
    {
        if (isDone)
            return;
        isDone = true;
        if (!isStepping)
            Dispose();
    }

    /// <summary>
    /// Stops the routine. Also calls its callback for deactivation, unless the routine was already done or its component is
    /// destroyed.
    /// </summary>
    internal void StopDeactivated()
    {
        wasDeactivated |= !isDone;
        Stop();
    }

    /// <summary>Continues the routine if it waits for this point of the frame and its condition is met.</summary>
    internal void Resume(ResumePoint point)
    {
        bool isReady =
            point == resumePoint
            && owner.Exists()
            // A routine only takes one step per frame, unless it waits for a later point of the same frame.
            && (point != ResumePoint.Frame || lastFrame != Time.frameCount)
            && Now >= resumeTime
            && awaitedRoutine is null or { isDone: true };
        if (isReady)
            Step();
    }

    /// <summary>Runs the method up to its next wait.</summary>
    internal void Step()
    {
        isStepping = true;
        try
        {
            lastFrame = Time.frameCount;
            while (!isDone)
            {
                IEnumerator body = iterators.Peek();
                if (!body.MoveNext())
                {
                    iterators.Pop();
                    isDone |= iterators.Count == 0;
                }
                else if (body.Current is IEnumerator inner)
                    iterators.Push(inner);
                else
                {
                    WaitFor(body.Current);
                    break;
                }
            }
        }
        catch (Exception e)
        {
            Debug.LogException(e, owner);
            isDone = true;
        }
        finally
        {
            isStepping = false;
            if (isDone)
                Dispose();
        }
    }

    void WaitFor(object? condition)
    {
        var wait = condition as Wait;
        resumePoint = wait?.ResumePoint ?? ResumePoint.Frame;
        usesRealTime = wait is { UsesRealTime: true };
        resumeTime = wait is null or { Duration: 0.0 } ? 0.0 : wait.Duration + Now;
        awaitedRoutine = condition as Routine;
        if (condition is not (null or Wait or Routine))
            throw new InvalidOperationException($"A routine cannot wait for an object of type {condition.GetType().Name}.");
    }

    /// <summary>
    /// Runs the finally blocks of unfinished methods, the innermost first. Operations that the routine has only waited for,
    /// such as an <see cref="AsyncOperation"/>, belong to other code and continue. They are not generic enumerators.
    /// </summary>
    void Dispose()
    {
        // A routine whose last step deactivated its own object has completed normally.
        bool isInterrupted = wasDeactivated && iterators.Count > 0 && owner.Exists();
        while (iterators.TryPop(out var body))
        {
            try
            {
                (body as IEnumerator<object>)?.Dispose();
            }
            catch (Exception e)
            {
                Debug.LogException(e, owner);
            }
        }
        if (isInterrupted)
            Listeners.Call(onDeactivated);
    }
}
