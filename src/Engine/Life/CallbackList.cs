using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The running components that override one callback, in their declared order, then in that of their creation. They may
/// come and go while the list is walked: who comes waits for the next walk, who has ceased to run is passed over. The
/// list is put in order before a walk, and only after a change.
/// </summary>
sealed class CallbackList(Callback callback, ComponentState member)
{
    readonly List<Component> listed = [];
    readonly List<Component> added = [];
    bool someLeft;

    internal bool HasNew => added.Count > 0;

    /// <summary>Takes in a component that begins to run.</summary>
    internal void Join(Component component)
    {
        if (!component.Kind.Overrides(callback) || component.HasState(member))
            return;
        component.SetState(member, true);
        added.Add(component);
    }

    /// <summary>Says that a component has ceased to run.</summary>
    internal void Leave(Component component) => someLeft |= component.HasState(member);

    internal void Run(Action<Component> call)
    {
        Prepare();
        // Nothing is added to or taken from the list until the next walk.
        foreach (var component in CollectionsMarshal.AsSpan(listed))
            if (component.isActiveAndEnabled)
                component.Guard(call);
    }

    /// <summary>
    /// Calls those who run, and lets all go. Who is passed over, and runs again before the walk has ended, is listed anew.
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

    /// <summary>Each walk does this itself; it is for lists whose next walk may never come.</summary>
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

    /// <summary>Most of those who come were made last and simply go to the end.</summary>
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
