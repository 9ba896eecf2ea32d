using System.Collections;

namespace Engine;

/// <summary>All routines that wait for their turn, in the order in which they were started.</summary>
static class Routines
{
    static readonly List<Routine> waiting = [];

    /// <summary>Runs the first step at once; the routine waits here for the others.</summary>
    internal static Routine Start(Component owner, IEnumerator body, Action? switchedOff)
    {
        MainThread.Check();
        var routine = new Routine(owner, body, switchedOff);
        if (!owner.Exists() || !owner.sceneObject.activeInHierarchy)
        {
            Debug.LogError("a routine cannot start on an object that is not active", owner);
            routine.Stop();
            return routine;
        }
        owner.SetState(ComponentState.HasRoutines, true);
        // It is listed in its first step already, which may stop all of them or switch the object off.
        waiting.Add(routine);
        routine.Step();
        // What it has started there comes before it: it may wait for that.
        waiting.RemoveAt(waiting.LastIndexOf(routine));
        if (!routine.isDone)
            waiting.Add(routine);
        return routine;
    }

    internal static void StopAll(Component owner) => ForAll(owner, static routine => routine.Stop());

    /// <summary>The component's object is not active any more.</summary>
    internal static void SwitchOff(Component owner) => ForAll(owner, static routine => routine.SwitchOff());

    /// <summary>Lets those go on that wait for this point of the frame; who is started meanwhile is not among them.</summary>
    internal static void Resume(WaitKind point)
    {
        int count = waiting.Count;
        for (int i = 0; i < count; i++)
            waiting[i].Resume(point);
        waiting.RemoveAll(static routine => routine.isDone);
    }

    static void ForAll(Component owner, Action<Routine> end)
    {
        owner.SetState(ComponentState.HasRoutines, false);
        for (int i = 0; i < waiting.Count; i++)
            if (waiting[i].Owner == owner)
                end(waiting[i]);
    }
}
