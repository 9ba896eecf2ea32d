using System.Collections;

namespace Engine;

/// <summary>The list of all running routines in the order in which they were started.</summary>
static class Routines
{
    static readonly List<Routine> waiting = [];

    /// <summary>Starts a routine. The first step runs immediately, and the list runs the others.</summary>
    internal static Routine Start(Component owner, IEnumerator body, Action? switchedOff)
    {
        MainThread.Check();
        var routine = new Routine(owner, body, switchedOff);
        if (!owner.Exists() || !owner.sceneObject.activeInHierarchy)
        {
            Debug.LogError("A routine cannot start on an inactive object.", owner);
            routine.Stop();
            return routine;
        }
        owner.SetState(ComponentState.HasRoutines, true);
        // The list must already contain the routine during its first step, which may stop all routines or deactivate the object.
        waiting.Add(routine);
        routine.Step();
        // Move the routine behind the routines that its first step has started: it may wait for them.
        waiting.RemoveAt(waiting.LastIndexOf(routine));
        if (!routine.isDone)
            waiting.Add(routine);
        return routine;
    }

    internal static void StopAll(Component owner) => ForAll(owner, static routine => routine.Stop());

    /// <summary>Stops the routines of a component because its object was deactivated.</summary>
    internal static void SwitchOff(Component owner) => ForAll(owner, static routine => routine.SwitchOff());

    /// <summary>
    /// Continues the routines that wait for this point of the frame. Routines that are started during the call are not included.
    /// </summary>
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
