namespace Engine;

/// <summary>The running components, by the callbacks of a frame that they take part in.</summary>
static class Components
{
    static readonly CallbackList starts = new(Callback.Start, ComponentState.InStarts, Start);
    static readonly CallbackList updates = new(Callback.Update, ComponentState.InUpdates, static c => c.Update());
    static readonly CallbackList fixedUpdates = new(
        Callback.FixedUpdate,
        ComponentState.InFixedUpdates,
        static c => c.FixedUpdate()
    );
    static readonly CallbackList lateUpdates = new(Callback.LateUpdate, ComponentState.InLateUpdates, static c => c.LateUpdate());

    internal static void Join(Component component)
    {
        if (!component.Is(ComponentState.Started))
            starts.Add(component);
        updates.Add(component);
        fixedUpdates.Add(component);
        lateUpdates.Add(component);
    }

    internal static void Update() => Run(updates);

    internal static void FixedUpdate() => Run(fixedUpdates);

    internal static void LateUpdate() => Run(lateUpdates);

    static void Run(CallbackList list)
    {
        while (starts.HasNew)
            starts.Run();
        list.Run();
    }

    static void Start(Component component)
    {
        if (component.Is(ComponentState.Started))
            return;
        component.Set(ComponentState.Started, true);
        component.Start();
    }
}
