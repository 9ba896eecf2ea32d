using Engine.UI;

namespace Engine.Events;

// Sends events to their handlers. Handlers may do anything, for example destroy themselves, their parents or the entire scene.
public sealed partial class EventSystem
{
    static readonly Stack<List<Component>> componentLists = new();
    static readonly List<Graphic> hits = [];

    /// <summary>The elements on which each mouse button was last pressed. A finger counts as the first button.</summary>
    static readonly RaycastResult[] lastPresses = new RaycastResult[3];

    /// <summary>Returns all elements at a position on the screen, front to back.</summary>
    public RaycastResult[] RaycastAll(Vector2 screenPosition)
    {
        hits.Clear();
        Canvas.Raycast(screenPosition, hits);
        return [.. hits.Select(element => new RaycastResult(element, screenPosition))];
    }

    /// <summary>Sends an event to all components of an object that handle it. Returns false if there are none.</summary>
    public static bool Send(SceneObject? target, EventKind kind, EventData? data)
    {
        if (!target.Exists())
            return false;
        List<Component> components = componentLists.TryPop(out var list) ? list : [];
        target.GetComponents(components);
        bool isHandled = false;
        foreach (Component component in components)
        {
            if (!EventHandlers.IsHandledBy(component, kind))
                continue;
            isHandled = true;
            try
            {
                EventHandlers.Call(component, kind, data);
            }
            catch (Exception e)
            {
                Debug.LogException(e, component);
            }
        }
        components.Clear();
        componentLists.Push(components);
        return isHandled;
    }

    /// <summary>
    /// Returns the nearest object that handles a type of event, starting with the object itself and continuing with its parents.
    /// Returns null if there is none.
    /// </summary>
    public static SceneObject? FindHandler(SceneObject? from, EventKind kind)
    {
        if (!from.Exists())
            return null;
        List<Component> components = componentLists.TryPop(out var list) ? list : [];
        SceneObject? handler = null;
        for (Transform? current = from.transform; current is not null && handler is null; current = current.parent)
        {
            current.sceneObject.GetComponents(components);
            foreach (Component component in components)
                if (EventHandlers.IsHandledBy(component, kind))
                    handler = current.sceneObject;
            components.Clear();
        }
        componentLists.Push(components);
        return handler;
    }

    /// <summary>Sends an event to the nearest object that handles it, and returns this object.</summary>
    public static SceneObject? SendUpwards(SceneObject? from, EventKind kind, EventData? data)
    {
        SceneObject? handler = FindHandler(from, kind);
        Send(handler, kind, data);
        return handler;
    }

    /// <summary>
    /// Returns the element on which a button was last pressed, or null if there was none or if the pointer has moved away
    /// since. The element may have been destroyed, for example because the press has closed its panel. The press still belongs
    /// to that element, and not to the one that is visible now.
    /// </summary>
    [NoVAzaviz]
    public static RaycastResult? FindPress(int button, Vector2 screenPosition) =>
        (uint)button < (uint)lastPresses.Length
        && lastPresses[button] is { element: not null } press
        && Vector2.Distance(press.screenPosition, screenPosition) < current.DragDistance
            ? press
            : null;

    /// <summary>
    /// Cancels the presses on an object and everything below it, so that releasing the pointer does not count as a click. Call
    /// this when the object gets another meaning, for example when a list item displays another entry.
    /// </summary>
    [NoVAzaviz]
    public static void CancelPress(Transform container) =>
        Active?.GetComponent<VoskStandaloneInputModule>()?.CancelPress(container);

    internal static void RecordPress(int button, in RaycastResult hit) => lastPresses[button] = hit;

    internal static RaycastResult FindFrontElement(Vector2 screenPosition)
    {
        hits.Clear();
        Canvas.Raycast(screenPosition, hits);
        return new(hits.Count > 0 ? hits[0] : null, screenPosition);
    }
}
