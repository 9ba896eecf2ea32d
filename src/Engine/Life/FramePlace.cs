using Engine.Events;

namespace Engine;

/// <summary>
/// A stage of the frame to which the higher layers add steps at startup. Steps run sorted by their order value, then in the order
/// in which they were added. If a step throws an exception, the exception is logged and the remaining steps still run.
/// </summary>
public sealed class FramePlace
{
    (Action Step, int Order)[] steps = [];

    internal FramePlace() { }

    /// <summary>Adds a step. Steps with a lower order value run first.</summary>
    public void Add(Action step, int order = 0)
    {
        MainThread.Check();
        int at = steps.Length;
        while (at > 0 && steps[at - 1].Order > order)
            at--;
        steps = [.. steps[..at], (step, order), .. steps[at..]];
    }

    public void Remove(Action step)
    {
        MainThread.Check();
        int at = Array.FindIndex(steps, s => s.Step == step);
        if (at >= 0)
            steps = [.. steps[..at], .. steps[(at + 1)..]];
    }

    /// <summary>Runs the steps. Steps that are added or removed during the run take effect in the next one.</summary>
    internal void Run()
    {
        foreach (var (step, _) in steps)
            Listeners.Call(step);
    }
}
