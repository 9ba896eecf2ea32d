using Engine.Events;

namespace Engine;

/// <summary>
/// A stage of the frame to which the higher layers add steps at startup. Steps run sorted by their order value, then in the order
/// in which they were added. If a step throws an exception, the exception is logged and the remaining steps still run.
/// </summary>
public sealed class FrameStage
{
    (Action Step, int Order)[] steps = [];

    internal FrameStage() { }

    /// <summary>Adds a step. Steps with a lower order value run first.</summary>
    public void Add(Action step, int order = 0)
    {
        MainThread.Check();
        int index = steps.Length;
        while (index > 0 && steps[index - 1].Order > order)
            index--;
        steps = [.. steps[..index], (step, order), .. steps[index..]];
    }

    public void Remove(Action step)
    {
        MainThread.Check();
        int index = Array.FindIndex(steps, s => s.Step == step);
        if (index >= 0)
            steps = [.. steps[..index], .. steps[(index + 1)..]];
    }

    /// <summary>Runs the steps. Steps that are added or removed during the run take effect in the next one.</summary>
    internal void Run()
    {
        foreach (var (step, _) in steps)
            Listeners.Call(step);
    }
}
