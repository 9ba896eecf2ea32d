namespace Engine;

/// <summary>
/// The running components, grouped by the callbacks that are called for all of them. Pending <see cref="Component.Start"/>
/// callbacks are called before each update, fixed update and late update, so that every component starts before its first
/// update.
/// </summary>
static class ComponentCallbacks
{
    static readonly CallbackList starts = new(Callback.Start, ComponentState.InStarts);
    static readonly CallbackList updates = new(Callback.Update, ComponentState.InUpdates);
    static readonly CallbackList fixedUpdates = new(Callback.FixedUpdate, ComponentState.InFixedUpdates);
    static readonly CallbackList lateUpdates = new(Callback.LateUpdate, ComponentState.InLateUpdates);
    static readonly CallbackList pauses = new(Callback.OnApplicationPause, ComponentState.InPauses);
    static readonly CallbackList quits = new(Callback.OnApplicationQuit, ComponentState.InQuits);
    static readonly CallbackList[] recurring = [updates, fixedUpdates, lateUpdates, pauses, quits];

    /// <summary>Adds a component that has started to run.</summary>
    internal static void Add(Component component)
    {
        if (!component.HasState(ComponentState.Started))
            starts.Add(component);
        foreach (CallbackList list in recurring)
            list.Add(component);
    }

    /// <summary>Removes a component that no longer runs.</summary>
    internal static void Remove(Component component)
    {
        starts.Remove(component);
        foreach (CallbackList list in recurring)
            list.Remove(component);
    }

    internal static void Update()
    {
        foreach (CallbackList list in recurring)
            list.RemoveStopped();
        Run(updates, static c => c.Update());
    }

    internal static void FixedUpdate() => Run(fixedUpdates, static c => c.FixedUpdate());

    internal static void LateUpdate() => Run(lateUpdates, static c => c.LateUpdate());

    internal static void ApplicationPause(bool isPaused) =>
        pauses.Run(isPaused ? static c => c.OnApplicationPause(true) : static c => c.OnApplicationPause(false));

    internal static void ApplicationQuit() => quits.Run(static c => c.OnApplicationQuit());

    static void Run(CallbackList list, Action<Component> call)
    {
        while (starts.HasNewComponents)
            starts.RunOnce(Start);
        list.Run(call);
    }

    static void Start(Component component)
    {
        component.SetState(ComponentState.Started, true);
        component.Start();
    }
}
