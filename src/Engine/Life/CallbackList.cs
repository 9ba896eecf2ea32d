using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The running components that override a callback, sorted by their update order and then by their creation. Components may be
/// added and removed while the callbacks run: new components wait for the next run, and those that were disabled are skipped. The
/// list is only sorted before a run that follows a change.
/// </summary>
sealed class CallbackList(Callback callback, ComponentState member)
{
    readonly List<Component> listed = [];
    readonly List<Component> added = [];
    bool someLeft;

    internal bool HasNew => added.Count > 0;

    /// <summary>Adds a component that has started to run.</summary>
    internal void Join(Component component)
    {
        if (!component.Kind.Overrides(callback) || component.HasState(member))
            return;
        component.SetState(member, true);
        added.Add(component);
    }

    /// <summary>Marks a component that no longer runs for removal.</summary>
    internal void Leave(Component component) => someLeft |= component.HasState(member);

    internal void Run(Action<Component> call)
    {
        Prepare();
        // The list does not change until the next run.
        foreach (var component in CollectionsMarshal.AsSpan(listed))
            if (component.isActiveAndEnabled)
                component.Guard(call);
    }

    /// <summary>
    /// Calls the callback of each running component once and clears the list. A component that is disabled now and enabled again
    /// before the end of the run is added again.
    /// </summary>
    internal void RunOnce(Action<Component> call)
    {
        Prepare();
        foreach (var component in CollectionsMarshal.AsSpan(listed))
        {
            component.SetState(member, false);
            if (component.isActiveAndEnabled)
                component.Guard(call);
        }
        listed.Clear();
    }

    void Prepare()
    {
        DropThoseWhoLeft();
        if (added.Count > 0)
            MergeAdded();
    }

    /// <summary>
    /// Removes the components that no longer run. Each run does this itself; the method is for lists that may never run again.
    /// </summary>
    internal void DropThoseWhoLeft()
    {
        if (!someLeft)
            return;
        someLeft = false;
        listed.RemoveAll(Left);
        added.RemoveAll(Left);

        bool Left(Component component)
        {
            if (component.isActiveAndEnabled)
                return false;
            component.SetState(member, false);
            return true;
        }
    }

    /// <summary>Merges the sorted new components into the sorted list. Most new components belong at the end.</summary>
    void MergeAdded()
    {
        added.Sort(Compare);
        int left = listed.Count,
            right = added.Count;
        CollectionsMarshal.SetCount(listed, left + right);
        while (right > 0)
        {
            bool fromListed = left > 0 && Compare(listed[left - 1], added[right - 1]) > 0;
            listed[left + right - 1] = fromListed ? listed[left - 1] : added[right - 1];
            if (fromListed)
                left--;
            else
                right--;
        }
        added.Clear();
    }

    static int Compare(Component a, Component b) =>
        a.Kind.Order != b.Kind.Order ? a.Kind.Order.CompareTo(b.Kind.Order) : a.GetInstanceID().CompareTo(b.GetInstanceID());
}
