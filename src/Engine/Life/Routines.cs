using System.Collections;

namespace Engine;

/// <summary>The list of all running routines in the order in which they were started.</summary>
static class Routines
{
    static readonly List<Routine> running = [];

    /// <summary>
    /// Starts a routine. Its first step runs immediately, and <see cref="Resume"/> runs the others. On an inactive object, the
    /// routine does not start and an error is logged.
    /// </summary>
    internal static Routine Start(Component owner, IEnumerator body, Action? onDeactivated)
    {
        MainThread.Check();
        var routine = new Routine(owner, body, onDeactivated);
        if (!owner.Exists() || !owner.sceneObject.activeInHierarchy)
        {
            Debug.LogError("A routine cannot start on an inactive object.", owner);
            routine.Stop();
            return routine;
        }
        owner.SetState(ComponentState.HasRoutines, true);
        // The list must already contain the routine during its first step, which may stop all routines or deactivate the object.
        running.Add(routine);
        routine.Step();
        // Move the routine behind the routines that its first step has started: it may wait for them.
        running.RemoveAt(running.LastIndexOf(routine));
        if (!routine.isDone)
            running.Add(routine);
        return routine;
    }

    internal static void StopAll(Component owner) => ForEach(owner, static routine => routine.Stop());

    /// <summary>Stops the routines of a component and calls their callbacks for deactivation.</summary>
    internal static void StopDeactivated(Component owner) => ForEach(owner, static routine => routine.StopDeactivated());

    /// <summary>
    /// Continues the routines that wait for this point of the frame. Routines that are started during the call are not included.
    /// </summary>
    internal static void Resume(ResumePoint point)
    {
        int count = running.Count;
        for (int i = 0; i < count; i++)
            running[i].Resume(point);
        running.RemoveAll(static routine => routine.isDone);
    }

    static void ForEach(Component owner, Action<Routine> action)
    {
        owner.SetState(ComponentState.HasRoutines, false);
        for (int i = 0; i < running.Count; i++)
            if (running[i].Owner == owner)
                action(running[i]);
    }
}
