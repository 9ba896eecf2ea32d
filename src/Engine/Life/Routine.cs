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
    readonly Stack<IEnumerator> calls = new();
    readonly Component owner;
    readonly Action? switchedOff;
    WaitKind waitsFor;
    double until;
    bool untilRealTime;
    int lastFrame;
    Routine? other;
    bool inStep;
    bool isSwitchedOff;

    internal Routine(Component owner, IEnumerator body, Action? switchedOff)
    {
        (this.owner, this.switchedOff) = (owner, switchedOff);
        calls.Push(body);
    }

    /// <summary>Gets whether the routine has completed or was stopped.</summary>
    public bool isDone { get; private set; }

    internal Component Owner => owner;

    double Now => untilRealTime ? Time.realtimeSinceStartup - Time.pausedTime : Time.time;

    public void Stop()
    {
        if (isDone)
            return;
        isDone = true;
        if (!inStep)
            Dispose();
    }

    /// <summary>Stops the routine because its object was deactivated.</summary>
    internal void SwitchOff()
    {
        isSwitchedOff |= !isDone;
        Stop();
    }

    /// <summary>Continues the routine if it waits for this point of the frame and its condition is met.</summary>
    internal void Resume(WaitKind point)
    {
        bool due =
            point == waitsFor
            && owner.Exists()
            // A routine only takes one step per frame, unless it waits for a later point of the same frame.
            && (point != WaitKind.Frame || lastFrame != Time.frameCount)
            && Now >= until
            && other is null or { isDone: true };
        if (due)
            Step();
    }

    /// <summary>Runs the method up to its next wait.</summary>
    internal void Step()
    {
        inStep = true;
        try
        {
            lastFrame = Time.frameCount;
            while (!isDone)
            {
                IEnumerator body = calls.Peek();
                if (!body.MoveNext())
                {
                    calls.Pop();
                    isDone |= calls.Count == 0;
                }
                else if (body.Current is IEnumerator inner)
                    calls.Push(inner);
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
            inStep = false;
            if (isDone)
                Dispose();
        }
    }

    void WaitFor(object? what)
    {
        var wait = what as Wait;
        waitsFor = wait?.Kind ?? WaitKind.Frame;
        untilRealTime = wait is { Real: true };
        until = wait is null or { Length: 0.0 } ? 0.0 : wait.Length + Now;
        other = what as Routine;
        if (what is not (null or Wait or Routine))
            throw new InvalidOperationException($"A routine cannot wait for an object of type {what.GetType().Name}.");
    }

    /// <summary>
    /// Runs the finally blocks of unfinished methods, the innermost first. Other operations that the routine only waited for are
    /// not generic enumerators; they belong to other code and continue.
    /// </summary>
    void Dispose()
    {
        // A routine whose last step deactivated its own object has completed normally.
        bool isCutOff = isSwitchedOff && calls.Count > 0 && owner.Exists();
        while (calls.TryPop(out var body))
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
        if (isCutOff)
            Listeners.Call(switchedOff);
    }
}
