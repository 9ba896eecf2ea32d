namespace Engine;

/// <summary>
/// The components that take part in one callback, in declared order and then in that of their creation. Components come
/// and go while the list is walked: who comes waits for the next walk, who ceases to run is passed over and dropped
/// before the next one.
/// </summary>
sealed class CallbackList(Callback callback, ComponentState member, Action<Component> call)
{
    readonly List<Component> listed = [];
    readonly List<Component> added = [];

    internal bool HasNew => added.Count > 0;

    internal void Add(Component component)
    {
        if (!component.Type.Overrides(callback) || component.Is(member))
            return;
        component.Set(member, true);
        added.Add(component);
    }

    internal void Run()
    {
        Tidy();
        for (int i = 0; i < listed.Count; i++)
        {
            var component = listed[i];
            if (component.isActiveAndEnabled)
                component.Guard(call);
        }
    }

    void Tidy()
    {
        listed.RemoveAll(c =>
        {
            bool gone = !c.isActiveAndEnabled;
            if (gone)
                c.Set(member, false);
            return gone;
        });
        if (added.Count == 0)
            return;
        listed.AddRange(added);
        added.Clear();
        listed.Sort(
            static (a, b) =>
                a.Type.Order != b.Type.Order
                    ? a.Type.Order.CompareTo(b.Type.Order)
                    : a.GetInstanceID().CompareTo(b.GetInstanceID())
        );
    }
}
