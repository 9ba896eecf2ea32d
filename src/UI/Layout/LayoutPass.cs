namespace Engine.UI;

/// <summary>
/// Layouts whose elements have changed find their places once a frame, or at once for those who want to read them. What has not changed
/// is not looked at.
/// </summary>
[ScriptApi]
public static class LayoutPass
{
    /// <summary>Layouts that change each other without end are left alone until the next frame.</summary>
    const int MostRounds = 4;

    static readonly HashSet<RectTransform> marked = [];
    static readonly HashSet<RectTransform> due = [];

    /// <summary>The topmost element of the layouts that are being done.</summary>
    static RectTransform? current;

    /// <summary>Sizes that change now are the layouts' own doing.</summary>
    static bool IsRunning => current is not null;

    /// <summary>The layouts that the element belongs to are done anew in the next pass.</summary>
    public static void Mark(RectTransform element)
    {
        RectTransform top = FindTop(element);
        if (top == element && !IsLaidOutBy(element))
            return;
        // Until the pass the element may leave those above it, or these may be no layouts any more.
        marked.Add(element);
        marked.Add(top);
    }

    /// <summary>Does the layouts on the element and right below it now.</summary>
    public static void Rebuild(RectTransform element)
    {
        RectTransform? outer = current;
        current = element;
        try
        {
            for (Axis axis = Axis.Horizontal; axis <= Axis.Vertical; axis++)
            {
                Measure(element, axis);
                Arrange(element, axis);
            }
        }
        finally
        {
            current = outer;
        }
    }

    /// <summary>Something about an element has changed that the layout above it goes by.</summary>
    internal static void NoteChild(RectTransform element)
    {
        if (!IsRunning && element.parent is RectTransform above && IsLaidOutBy(above))
            Mark(above);
    }

    /// <summary>
    /// A layout has got another size. Those that are being done come to the layouts right below them by themselves, but not to what
    /// stands deeper, in something that is no layout.
    /// </summary>
    internal static void NoteSize(RectTransform element)
    {
        bool isOnItsWay = IsRunning && (element == current || element.parent is RectTransform above && IsLaidOutBy(above));
        if (!isOnItsWay)
            Mark(element);
    }

    internal static void Run()
    {
        for (int round = 0; marked.Count > 0 && round < MostRounds; round++)
        {
            due.Clear();
            foreach (RectTransform element in marked)
                if (element.Exists())
                    due.Add(FindTop(element));
            marked.Clear();
            foreach (RectTransform element in due)
                if (element.Exists() && element.sceneObject.activeInHierarchy)
                    TryRebuild(element);
        }
        due.Clear();
    }

    /// <summary>One that fails, as by an element that cannot say what it wants, leaves the others alone.</summary>
    static void TryRebuild(RectTransform element)
    {
        try
        {
            Rebuild(element);
        }
        catch (Exception e)
        {
            Debug.LogException(e, element);
        }
    }

    /// <summary>The topmost of the layouts that the element belongs to; the element itself when there is none above it.</summary>
    static RectTransform FindTop(RectTransform element)
    {
        RectTransform top = element;
        while (top.parent is RectTransform above && IsLaidOutBy(above))
            top = above;
        return top;
    }

    static bool IsLaidOutBy(RectTransform element)
    {
        foreach (UIComponent component in element.Elements)
            if (component is LayoutGroup or SizeFitter)
                return true;
        return false;
    }

    static void Measure(RectTransform element, Axis axis)
    {
        if (!IsLaidOutBy(element))
            return;
        for (int i = 0; i < element.childCount; i++)
            if (element.GetChild(i) is RectTransform child && child.sceneObject.activeSelf)
                Measure(child, axis);
        foreach (UIComponent component in element.Elements)
            (component as LayoutGroup)?.Measure(axis);
    }

    static void Arrange(RectTransform element, Axis axis)
    {
        if (!IsLaidOutBy(element))
            return;
        // Its own size comes before what depends on it.
        foreach (UIComponent component in element.Elements)
            (component as SizeFitter)?.Arrange(axis);
        foreach (UIComponent component in element.Elements)
            (component as LayoutGroup)?.Arrange(axis);
        for (int i = 0; i < element.childCount; i++)
            if (element.GetChild(i) is RectTransform child && child.sceneObject.activeSelf)
                Arrange(child, axis);
    }
}
