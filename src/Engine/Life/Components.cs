namespace Engine;

/// <summary>
/// The running components, grouped by the callbacks that are called for all of them. Pending <see cref="Component.Start"/>
/// callbacks are called before each run, so that no other callback of a component comes before its start.
/// </summary>
static class Components
{
    static readonly CallbackList starts = new(Callback.Start, ComponentState.InStarts);
    static readonly CallbackList updates = new(Callback.Update, ComponentState.InUpdates);
    static readonly CallbackList fixedUpdates = new(Callback.FixedUpdate, ComponentState.InFixedUpdates);
    static readonly CallbackList lateUpdates = new(Callback.LateUpdate, ComponentState.InLateUpdates);
    static readonly CallbackList pauses = new(Callback.OnApplicationPause, ComponentState.InPauses);
    static readonly CallbackList quits = new(Callback.OnApplicationQuit, ComponentState.InQuits);
    static readonly CallbackList[] all = [updates, fixedUpdates, lateUpdates, pauses, quits];

    /// <summary>Adds a component that has started to run.</summary>
    internal static void Join(Component component)
    {
        if (!component.HasState(ComponentState.Started))
            starts.Join(component);
        foreach (CallbackList list in all)
            list.Join(component);
    }

    /// <summary>Removes a component that no longer runs.</summary>
    internal static void Leave(Component component)
    {
        starts.Leave(component);
        foreach (CallbackList list in all)
            list.Leave(component);
    }

    internal static void Update()
    {
        foreach (CallbackList list in all)
            list.DropThoseWhoLeft();
        Run(updates, static c => c.Update());
    }

    internal static void FixedUpdate() => Run(fixedUpdates, static c => c.FixedUpdate());

    internal static void LateUpdate() => Run(lateUpdates, static c => c.LateUpdate());

    internal static void ApplicationPause(bool paused) =>
        pauses.Run(paused ? static c => c.OnApplicationPause(true) : static c => c.OnApplicationPause(false));

    internal static void ApplicationQuit() => quits.Run(static c => c.OnApplicationQuit());

    static void Run(CallbackList list, Action<Component> call)
    {
        while (starts.HasNew)
            starts.RunOnce(Start);
        list.Run(call);
    }

    static void Start(Component component)
    {
        component.SetState(ComponentState.Started, true);
        component.Start();
    }
}
