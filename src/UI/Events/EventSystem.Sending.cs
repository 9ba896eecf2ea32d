using Engine.UI;

namespace Engine.Events;

// How events find their handlers. Those may do anything meanwhile: destroy themselves, what lies around them, or the whole scene.
public sealed partial class EventSystem
{
    static readonly Stack<List<Component>> lists = new();
    static readonly List<Graphic> hits = [];

    /// <summary>What the buttons of the mouse, or a finger as the first of them, were last pressed over.</summary>
    static readonly RaycastResult[] presses = new RaycastResult[3];

    /// <summary>All elements that a point of the screen hits, the front one first.</summary>
    public RaycastResult[] RaycastAll(Vector2 screenPosition)
    {
        hits.Clear();
        Canvas.Raycast(screenPosition, hits);
        return [.. hits.Select(element => new RaycastResult(element, screenPosition))];
    }

    /// <summary>Hands an event to all components of an object that handle it. The answer is false when there is none.</summary>
    public static bool Send(SceneObject? target, EventKind kind, EventData? data)
    {
        if (!target.Exists())
            return false;
        List<Component> components = lists.TryPop(out var list) ? list : [];
        target.GetComponents(components);
        bool isHandled = false;
        foreach (Component component in components)
        {
            if (!EventCalls.IsHandledBy(component, kind))
                continue;
            isHandled = true;
            try
            {
                EventCalls.Call(component, kind, data);
            }
            catch (Exception e)
            {
                Debug.LogException(e, component);
            }
        }
        components.Clear();
        lists.Push(components);
        return isHandled;
    }

    /// <summary>The nearest object that handles such events, this one or one above it.</summary>
    public static SceneObject? FindHandler(SceneObject? from, EventKind kind)
    {
        if (!from.Exists())
            return null;
        List<Component> components = lists.TryPop(out var list) ? list : [];
        SceneObject? found = null;
        for (Transform? at = from.transform; at is not null && found is null; at = at.parent)
        {
            at.sceneObject.GetComponents(components);
            foreach (Component component in components)
                if (EventCalls.IsHandledBy(component, kind))
                    found = at.sceneObject;
            components.Clear();
        }
        lists.Push(components);
        return found;
    }

    /// <summary>Hands an event to the nearest object that handles it, and tells which that is.</summary>
    public static SceneObject? SendUpwards(SceneObject? from, EventKind kind, EventData? data)
    {
        SceneObject? handler = FindHandler(from, kind);
        Send(handler, kind, data);
        return handler;
    }

    /// <summary>
    /// The element that the press of a button went to, until the pointer is dragged away. It may be gone since, as a panel that the press
    /// has closed: the rest of the press is for it all the same, and not for what is seen now.
    /// </summary>
    [NoVAzaviz]
    public static RaycastResult? FindTaker(int button, Vector2 screenPosition) =>
        (uint)button < (uint)presses.Length
        && presses[button] is { element: not null } press
        && Vector2.Distance(press.screenPosition, screenPosition) < current.PixelsToDrag
            ? press
            : null;

    /// <summary>
    /// An object stands for something else from now on, as a row of a list that shows another entry: whoever has pressed it, or something
    /// below it, does not click that by letting go.
    /// </summary>
    [NoVAzaviz]
    public static void ForgetPress(Transform changed) => Running?.GetComponent<VoskStandaloneInputModule>()?.ForgetPress(changed);

    internal static void NotePress(int button, in RaycastResult hit) => presses[button] = hit;

    /// <summary>The element in front at a point of the screen.</summary>
    internal static RaycastResult FindHit(Vector2 screenPosition)
    {
        hits.Clear();
        Canvas.Raycast(screenPosition, hits);
        return new(hits.Count > 0 ? hits[0] : null, screenPosition);
    }
}
