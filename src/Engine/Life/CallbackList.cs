using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The running components that override a callback, sorted by their update order and then by their creation. Components may be
/// added and removed while the callbacks run: new components wait for the next run, and those that were disabled are skipped. The
/// list is only sorted before a run that follows a change.
/// </summary>
sealed class CallbackList(Callback callback, ComponentState membershipFlag)
{
    readonly List<Component> components = [];
    readonly List<Component> newComponents = [];
    bool hasRemovals;

    internal bool HasNewComponents => newComponents.Count > 0;

    /// <summary>Adds a component that has started to run.</summary>
    internal void Add(Component component)
    {
        if (!component.TypeInfo.Overrides(callback) || component.HasState(membershipFlag))
            return;
        component.SetState(membershipFlag, true);
        newComponents.Add(component);
    }

    /// <summary>Marks a component that no longer runs for removal.</summary>
    internal void Remove(Component component) => hasRemovals |= component.HasState(membershipFlag);

    internal void Run(Action<Component> call)
    {
        Prepare();
        // The list does not change until the next run.
        foreach (var component in CollectionsMarshal.AsSpan(components))
            if (component.isActiveAndEnabled)
                component.InvokeSafely(call);
    }

    /// <summary>
    /// Calls the callback of each running component once and clears the list. A component that is disabled now and enabled again
    /// before the end of the run is added again.
    /// </summary>
    internal void RunOnce(Action<Component> call)
    {
        Prepare();
        foreach (var component in CollectionsMarshal.AsSpan(components))
        {
            component.SetState(membershipFlag, false);
            if (component.isActiveAndEnabled)
                component.InvokeSafely(call);
        }
        components.Clear();
    }

    void Prepare()
    {
        RemoveStopped();
        if (newComponents.Count > 0)
            MergeNewComponents();
    }

    /// <summary>
    /// Removes the components that no longer run. Each run does this itself; the method is for lists that may never run again.
    /// </summary>
    internal void RemoveStopped()
    {
        if (!hasRemovals)
            return;
        hasRemovals = false;
        components.RemoveAll(HasStopped);
        newComponents.RemoveAll(HasStopped);

        bool HasStopped(Component component)
        {
            if (component.isActiveAndEnabled)
                return false;
            component.SetState(membershipFlag, false);
            return true;
        }
    }

    /// <summary>Merges the sorted new components into the sorted list. Most new components belong at the end.</summary>
    void MergeNewComponents()
    {
        newComponents.Sort(Compare);
        int left = components.Count,
            right = newComponents.Count;
        CollectionsMarshal.SetCount(components, left + right);
        while (right > 0)
        {
            bool isExisting = left > 0 && Compare(components[left - 1], newComponents[right - 1]) > 0;
            components[left + right - 1] = isExisting ? components[left - 1] : newComponents[right - 1];
            if (isExisting)
                left--;
            else
                right--;
        }
        newComponents.Clear();
    }

    static int Compare(Component a, Component b) =>
        a.TypeInfo.Order != b.TypeInfo.Order
            ? a.TypeInfo.Order.CompareTo(b.TypeInfo.Order)
            : a.GetInstanceID().CompareTo(b.GetInstanceID());
}
