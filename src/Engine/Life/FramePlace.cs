using Engine.Events;

namespace Engine;

/// <summary>
/// A place in the frame where a layer hangs in its step: once, when it starts. Steps run in their declared order, then
/// in the order in which they were added. A fault in one step is logged and stops only that step.
/// </summary>
public sealed class FramePlace
{
    (Action Step, int Order)[] steps = [];

    internal FramePlace() { }

    /// <summary>Adds a step; lower orders run first.</summary>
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

    /// <summary>Runs the steps that are there now; changes made by them count from the next frame on.</summary>
    internal void Run()
    {
        foreach (var (step, _) in steps)
            Listeners.Call(step);
    }
}
