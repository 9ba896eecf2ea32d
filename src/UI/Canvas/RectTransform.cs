using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// The place of a UI element: a rectangle that hangs by its anchors on the rectangle above it, and follows when that changes. Its
/// size and its corners are right from the moment in which something is set, whatever has been drawn since.
/// </summary>
/// <remarks>
/// The anchors are points of the parent, from (0, 0), its lower left corner, to (1, 1). Where both are one point, the element
/// keeps its size; where they differ, it stretches with the parent. <see cref="Transform.localPosition"/> leads from the parent's
/// pivot to the element's own, and can be written as well.
/// </remarks>
[ScriptApi]
public sealed partial class RectTransform : Transform, IStoreHooks
{
    [Stored("anchoredPosition")]
    Vector2 offset;

    [Stored("sizeDelta")]
    Vector2 extraSize = new(100f, 100f);

    // What the local place was computed from and to. Another place has been set from outside, and the offset follows it.
    Vector2 anchor;
    Vector2 placed;

    // The elements and the canvas that run on this object.
    readonly List<UIComponent> elements = [];
    Action? noteMoved;
    RectTransform? container;

    /// <summary>The parent's point that the element's lower left corner goes by.</summary>
    [Stored]
    public Vector2 anchorMin
    {
        get;
        set => Set(ref field, value);
    } = new(0.5f, 0.5f);

    /// <summary>The parent's point that the element's upper right corner goes by.</summary>
    [Stored]
    public Vector2 anchorMax
    {
        get;
        set => Set(ref field, value);
    } = new(0.5f, 0.5f);

    /// <summary>The element's own point that is placed, and about which it turns and grows: (0, 0) is its lower left corner.</summary>
    [Stored]
    public Vector2 pivot
    {
        get;
        set => Set(ref field, value);
    } = new(0.5f, 0.5f);

    /// <summary>The way from the anchors to the pivot.</summary>
    public Vector2 anchoredPosition
    {
        get
        {
            TakeOverPlace();
            return offset;
        }
        set => Set(ref offset, value);
    }

    /// <summary>How much larger the element is than the space between its anchors: its size where they are one point.</summary>
    public Vector2 sizeDelta
    {
        get => extraSize;
        set => Set(ref extraSize, value);
    }

    /// <summary>The way from the lower anchor to the lower left corner.</summary>
    public Vector2 offsetMin
    {
        get => anchoredPosition - Vector2.Scale(extraSize, pivot);
        set => SetOffsets(value, offsetMax);
    }

    /// <summary>The way from the upper anchor to the upper right corner.</summary>
    public Vector2 offsetMax
    {
        get => anchoredPosition + Vector2.Scale(extraSize, Vector2.one - pivot);
        set => SetOffsets(offsetMin, value);
    }

    /// <summary>The rectangle in the element's own space, whose origin is its pivot.</summary>
    public Rect rect { get; private set; } = new(-50f, -50f, 100f, 100f);

    /// <summary>The canvas that runs on this very object.</summary>
    internal Canvas? OwnCanvas { get; set; }

    /// <summary>The group that runs on this very object.</summary>
    internal CanvasGroup? Group
    {
        get
        {
            foreach (UIComponent element in elements)
                if (element is CanvasGroup group)
                    return group;
            return null;
        }
    }

    internal ReadOnlySpan<UIComponent> Elements => CollectionsMarshal.AsSpan(elements);

    /// <summary>Gives the element a width or height, with the anchors where they are.</summary>
    public void SetSizeWithCurrentAnchors(Axis axis, float size)
    {
        Vector2 parent = ParentSize;
        Vector2 delta = extraSize;
        if (axis == Axis.Horizontal)
            delta.x = size - parent.x * (anchorMax.x - anchorMin.x);
        else
            delta.y = size - parent.y * (anchorMax.y - anchorMin.y);
        sizeDelta = delta;
    }

    /// <summary>Adds a new element below this one. Its place counts to the right and down from the upper left corner.</summary>
    [NoVAzaviz]
    public T AddBox<T>(Vector2 place, Vector2 size)
        where T : Graphic
    {
        T element = new SceneObject(typeof(T).Name).AddComponent<T>();
        RectTransform box = element.rectTransform;
        box.SetParent(this, worldPositionStays: false);
        box.anchorMin = box.anchorMax = box.pivot = new(0f, 1f);
        (box.anchoredPosition, box.sizeDelta) = (new(place.x, -place.y), size);
        return element;
    }

    /// <summary>The corners in the element's own space: lower left, upper left, upper right, lower right.</summary>
    public Vector3[] GetLocalCorners()
    {
        Rect r = rect;
        return [new(r.xMin, r.yMin, 0f), new(r.xMin, r.yMax, 0f), new(r.xMax, r.yMax, 0f), new(r.xMax, r.yMin, 0f)];
    }

    /// <summary>The corners in the world, in the order of <see cref="GetLocalCorners"/>.</summary>
    public Vector3[] GetWorldCorners() => Array.ConvertAll(GetLocalCorners(), TransformPoint);

    /// <summary>An element or canvas begins to run on the object.</summary>
    internal void Join(UIComponent element)
    {
        if (elements.Count == 0)
            Moved += noteMoved ??= NoteMoved;
        elements.Add(element);
    }

    internal void Leave(UIComponent element)
    {
        if (elements.Remove(element) && elements.Count == 0)
            Moved -= noteMoved;
    }

    void IStoreHooks.BeforeStoring() => TakeOverPlace();

    void IStoreHooks.AfterLoading()
    {
        // Files place an element by its anchors; of the plain place only the depth counts.
        Vector3 place = localPosition;
        placed = new(place.x, place.y);
        Follow(always: true);
    }

    /// <summary>Layouts take notice of what appears and disappears among their objects.</summary>
    public override void OnEnable() => LayoutPass.NoteChild(this);

    public override void OnDisable() => LayoutPass.NoteChild(this);

    protected override void OnJoined()
    {
        TakeOverPlace();
        Follow();
        if (parent == container)
            return;
        if (container.Exists())
            LayoutPass.Mark(container);
        container = parent as RectTransform;
        LayoutPass.NoteChild(this);
    }

    protected override void OnReordered()
    {
        base.OnReordered();
        LayoutPass.NoteChild(this);
        foreach (UIComponent element in elements)
            element.NoteOrder();
    }

    void NoteMoved()
    {
        foreach (UIComponent element in elements)
            element.OnMoved();
    }

    Vector2 ParentSize => parent is RectTransform above ? above.rect.size : default;

    void Set(ref Vector2 field, Vector2 value)
    {
        TakeOverPlace();
        if (field.Equals(value))
            return;
        field = value;
        Follow();
    }

    void SetOffsets(Vector2 lower, Vector2 upper)
    {
        TakeOverPlace();
        extraSize = upper - lower;
        offset = lower + Vector2.Scale(extraSize, pivot);
        Follow();
    }

    void TakeOverPlace()
    {
        Vector3 place = localPosition;
        if (place.x == placed.x && place.y == placed.y)
            return;
        placed = new(place.x, place.y);
        offset = placed - anchor;
    }

    /// <summary>Finds size and place anew, and lets those below follow when that concerns them.</summary>
    void Follow(bool always = false)
    {
        Rect above = parent is RectTransform container ? container.rect : default;
        Vector2 space = anchorMax - anchorMin;
        anchor = above.position + Vector2.Scale(above.size, anchorMin + Vector2.Scale(space, pivot));
        Vector2 place = anchor + offset;
        if (always || !place.Equals(placed))
        {
            placed = place;
            localPosition = new(place.x, place.y, localPosition.z);
        }
        Vector2 size = Vector2.Scale(above.size, space) + extraSize;
        Rect former = rect;
        rect = new(-pivot.x * size.x, -pivot.y * size.y, size.x, size.y);
        if (rect == former)
            return;
        LayoutPass.NoteChild(this);
        for (int i = 0; i < childCount; i++)
            (GetChild(i) as RectTransform)?.OnJoined();
        for (int i = 0; i < elements.Count; i++)
            elements[i].OnSizeChanged();
    }
}

/// <summary>One of the two directions of a rectangle.</summary>
[ScriptApi]
public enum Axis
{
    Horizontal = 0,
    Vertical = 1,
}
