namespace Engine.UI;

/// <summary>
/// Updates the layouts that have changed, once per frame. Scripts that need the results earlier can call <see cref="Rebuild"/>.
/// </summary>
[ScriptApi]
public static class LayoutPass
{
    /// <summary>
    /// The maximum number of update passes per frame. The limit stops layouts that change each other endlessly.
    /// </summary>
    const int MaxIterations = 4;

    static readonly HashSet<RectTransform> changedElements = [];
    static readonly HashSet<RectTransform> topElements = [];

    /// <summary>The topmost element of the layouts that are being updated, or null.</summary>
    static RectTransform? current;

    /// <summary>Gets whether layouts are being updated. Changes of sizes are then caused by the layouts themselves.</summary>
    static bool IsRunning => current is not null;

    /// <summary>Marks all layouts that contain the element, so that they are updated in this frame.</summary>
    public static void Mark(RectTransform element)
    {
        RectTransform top = FindTop(element);
        if (top == element && !HasLayout(element))
            return;
        // Store both: before the update, the element may get another parent, or its parents may lose their layouts.
        changedElements.Add(element);
        changedElements.Add(top);
    }

    /// <summary>
    /// Immediately updates the layout on an element and the layouts nested in it. The update does not continue below a child
    /// without a layout.
    /// </summary>
    public static void Rebuild(RectTransform element)
    {
        RectTransform? previous = current;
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
            current = previous;
        }
    }

    /// <summary>Marks the layout of the parent after an element has changed in a way that affects it.</summary>
    internal static void MarkChildChanged(RectTransform element)
    {
        if (!IsRunning && element.parent is RectTransform parent && HasLayout(parent))
            Mark(parent);
    }

    /// <summary>
    /// Marks the layout of an element whose size has changed. Elements in layouts that are being updated are not marked,
    /// because the update still reaches them.
    /// </summary>
    internal static void MarkSizeChanged(RectTransform element)
    {
        bool isUpdatePending = IsRunning && (element == current || element.parent is RectTransform parent && HasLayout(parent));
        if (!isUpdatePending)
            Mark(element);
    }

    internal static void Run()
    {
        for (int iteration = 0; changedElements.Count > 0 && iteration < MaxIterations; iteration++)
        {
            topElements.Clear();
            foreach (RectTransform element in changedElements)
                if (element.Exists())
                    topElements.Add(FindTop(element));
            changedElements.Clear();
            foreach (RectTransform element in topElements)
                if (element.Exists() && element.sceneObject.activeInHierarchy)
                    TryRebuild(element);
        }
        topElements.Clear();
    }

    /// <summary>Updates a layout. An exception is logged, so that the other layouts are still updated.</summary>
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

    /// <summary>Returns the topmost layout that contains the element, or the element itself if there is none above it.</summary>
    static RectTransform FindTop(RectTransform element)
    {
        RectTransform top = element;
        while (top.parent is RectTransform parent && HasLayout(parent))
            top = parent;
        return top;
    }

    static bool HasLayout(RectTransform element)
    {
        foreach (UIComponent component in element.Elements)
            if (component is LayoutGroup or SizeFitter)
                return true;
        return false;
    }

    static void Measure(RectTransform element, Axis axis)
    {
        if (!HasLayout(element))
            return;
        for (int i = 0; i < element.childCount; i++)
            if (element.GetChild(i) is RectTransform child && child.sceneObject.activeSelf)
                Measure(child, axis);
        foreach (UIComponent component in element.Elements)
            (component as LayoutGroup)?.Measure(axis);
    }

    static void Arrange(RectTransform element, Axis axis)
    {
        if (!HasLayout(element))
            return;
        // Set the object's own size first, because the layout depends on it.
        foreach (UIComponent component in element.Elements)
            (component as SizeFitter)?.Arrange(axis);
        foreach (UIComponent component in element.Elements)
            (component as LayoutGroup)?.Arrange(axis);
        for (int i = 0; i < element.childCount; i++)
            if (element.GetChild(i) is RectTransform child && child.sceneObject.activeSelf)
                Arrange(child, axis);
    }
}
