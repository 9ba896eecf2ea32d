using System.Collections;
using Engine.Events;

namespace Engine;

/// <summary>
/// A method that runs over several frames: an enumerator that yields what it waits for (see <see cref="Wait"/>). It
/// ends early when it is stopped, or when the object that started it is deactivated or destroyed.
/// </summary>
[ScriptApi]
public sealed class Routine
{
    /// <summary>The enumerator that runs now on top, below it those that wait for its end.</summary>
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

    /// <summary>True when the routine has run to its end or was stopped.</summary>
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

    /// <summary>Its object is not active any more.</summary>
    internal void SwitchOff()
    {
        isSwitchedOff |= !isDone;
        Stop();
    }

    /// <summary>Goes on if what the routine waits for has come at this point of the frame.</summary>
    internal void Resume(WaitKind point)
    {
        bool due =
            point == waitsFor
            && owner.Exists()
            // A step that was taken in this frame is not followed by another one before the next, unless it asked for a
            // later point.
            && (point != WaitKind.Frame || lastFrame != Time.frameCount)
            && Now >= until
            && other is null or { isDone: true };
        if (due)
            Step();
    }

    /// <summary>Runs the body up to its next wait.</summary>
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
            throw new InvalidOperationException($"a routine cannot wait for a {what.GetType().Name}");
    }

    /// <summary>
    /// Lets the methods that were left early run their finally blocks, the innermost first. An operation that was only
    /// waited for is no generic enumerator: it belongs to somebody else and stays as it is.
    /// </summary>
    void Dispose()
    {
        // One that was switched off by its own last step has come to its end.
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
