using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// The position and size of a UI element: a rectangle that is anchored to its parent and follows the parent's changes. Its size
/// and corners are updated immediately after each change, before the next frame is drawn.
/// </summary>
/// <remarks>
/// The anchors are points of the parent, from (0, 0), its lower left corner, to (1, 1), its upper right corner. If both anchors
/// are equal, the element keeps its size. Otherwise it stretches with the parent. <see cref="Transform.localPosition"/> is the
/// offset from the parent's pivot to the element's pivot, and can be set as well.
/// </remarks>
[ScriptApi]
public sealed partial class RectTransform : Transform, IStoreHooks
{
    [Stored("anchoredPosition")]
    Vector2 offset;

    [Stored("sizeDelta")]
    Vector2 sizeOffset = new(100f, 100f);

    // The anchor point and the local position of the last calculation. If the local position has changed since, it was set
    // directly, and the offset must be updated.
    Vector2 anchorPoint;
    Vector2 lastPosition;

    // The active UI components on this object.
    readonly List<UIComponent> elements = [];
    Action? movedHandler;
    RectTransform? previousParent;

    /// <summary>Gets or sets the point of the parent to which the element's lower left corner is anchored.</summary>
    [Stored]
    public Vector2 anchorMin
    {
        get;
        set => Set(ref field, value);
    } = new(0.5f, 0.5f);

    /// <summary>Gets or sets the point of the parent to which the element's upper right corner is anchored.</summary>
    [Stored]
    public Vector2 anchorMax
    {
        get;
        set => Set(ref field, value);
    } = new(0.5f, 0.5f);

    /// <summary>
    /// Gets or sets the point of the element that is positioned, and around which the element rotates and scales. (0, 0) is its
    /// lower left corner, (1, 1) its upper right corner.
    /// </summary>
    [Stored]
    public Vector2 pivot
    {
        get;
        set => Set(ref field, value);
    } = new(0.5f, 0.5f);

    /// <summary>
    /// Gets or sets the offset from the anchor to the pivot. If the two anchors differ, the offset starts at the point between
    /// them that corresponds to the pivot.
    /// </summary>
    public Vector2 anchoredPosition
    {
        get
        {
            UpdateOffset();
            return offset;
        }
        set => Set(ref offset, value);
    }

    /// <summary>
    /// Gets or sets the difference between the element's size and the distance between its anchors. If the anchors are equal,
    /// this is the size.
    /// </summary>
    public Vector2 sizeDelta
    {
        get => sizeOffset;
        set => Set(ref sizeOffset, value);
    }

    /// <summary>Gets or sets the offset from the lower left anchor to the element's lower left corner.</summary>
    public Vector2 offsetMin
    {
        get => anchoredPosition - Vector2.Scale(sizeOffset, pivot);
        set => SetOffsets(value, offsetMax);
    }

    /// <summary>Gets or sets the offset from the upper right anchor to the element's upper right corner.</summary>
    public Vector2 offsetMax
    {
        get => anchoredPosition + Vector2.Scale(sizeOffset, Vector2.one - pivot);
        set => SetOffsets(offsetMin, value);
    }

    /// <summary>Gets the rectangle in local space. The origin is the pivot.</summary>
    public Rect rect { get; private set; } = new(-50f, -50f, 100f, 100f);

    /// <summary>Gets or sets the active canvas on the same object, or null.</summary>
    internal Canvas? OwnCanvas { get; set; }

    /// <summary>Gets the active canvas group on the same object, or null.</summary>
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

    /// <summary>Sets the width or height of the element without changing its anchors.</summary>
    public void SetSizeWithCurrentAnchors(Axis axis, float size)
    {
        Vector2 parent = ParentSize;
        Vector2 delta = sizeOffset;
        if (axis == Axis.Horizontal)
            delta.x = size - parent.x * (anchorMax.x - anchorMin.x);
        else
            delta.y = size - parent.y * (anchorMax.y - anchorMin.y);
        sizeDelta = delta;
    }

    /// <summary>
    /// Adds a child object with a new element. The position is measured from the upper left corner, to the right and down.
    /// </summary>
    [NoVAzaviz]
    public T AddElement<T>(Vector2 position, Vector2 size)
        where T : Graphic
    {
        T element = new SceneObject(typeof(T).Name).AddComponent<T>();
        RectTransform elementTransform = element.rectTransform;
        elementTransform.SetParent(this, worldPositionStays: false);
        elementTransform.anchorMin = elementTransform.anchorMax = elementTransform.pivot = new(0f, 1f);
        (elementTransform.anchoredPosition, elementTransform.sizeDelta) = (new(position.x, -position.y), size);
        return element;
    }

    /// <summary>Returns the corners in local space: lower left, upper left, upper right, lower right.</summary>
    public Vector3[] GetLocalCorners()
    {
        Rect r = rect;
        return [new(r.xMin, r.yMin, 0f), new(r.xMin, r.yMax, 0f), new(r.xMax, r.yMax, 0f), new(r.xMax, r.yMin, 0f)];
    }

    /// <summary>Returns the corners in world space, in the order of <see cref="GetLocalCorners"/>.</summary>
    public Vector3[] GetWorldCorners() => Array.ConvertAll(GetLocalCorners(), TransformPoint);

    /// <summary>Adds a UI component on this object that has become active.</summary>
    internal void AddComponent(UIComponent element)
    {
        if (elements.Count == 0)
            Moved += movedHandler ??= NotifyMoved;
        elements.Add(element);
    }

    internal void RemoveComponent(UIComponent element)
    {
        if (elements.Remove(element) && elements.Count == 0)
            Moved -= movedHandler;
    }

    void IStoreHooks.BeforeStoring() => UpdateOffset();

    void IStoreHooks.AfterLoading()
    {
        // Files position an element relative to its anchors. Only the z coordinate of the local position is used.
        Vector3 position = localPosition;
        lastPosition = new(position.x, position.y);
        UpdateRect(isForced: true);
    }

    /// <summary>Requests an update of the parent's layout, which arranges only active objects.</summary>
    public override void OnEnable() => LayoutPass.MarkChildChanged(this);

    public override void OnDisable() => LayoutPass.MarkChildChanged(this);

    protected override void OnAttached()
    {
        UpdateOffset();
        UpdateRect();
        if (parent == previousParent)
            return;
        if (previousParent.Exists())
            LayoutPass.Mark(previousParent);
        previousParent = parent as RectTransform;
        LayoutPass.MarkChildChanged(this);
    }

    protected override void OnReordered()
    {
        base.OnReordered();
        LayoutPass.MarkChildChanged(this);
        foreach (UIComponent element in elements)
            element.MarkOrderChanged();
    }

    void NotifyMoved()
    {
        foreach (UIComponent element in elements)
            element.OnMoved();
    }

    Vector2 ParentSize => parent is RectTransform parentTransform ? parentTransform.rect.size : default;

    void Set(ref Vector2 field, Vector2 value)
    {
        UpdateOffset();
        if (field.Equals(value))
            return;
        field = value;
        UpdateRect();
    }

    void SetOffsets(Vector2 lower, Vector2 upper)
    {
        UpdateOffset();
        sizeOffset = upper - lower;
        offset = lower + Vector2.Scale(sizeOffset, pivot);
        UpdateRect();
    }

    void UpdateOffset()
    {
        Vector3 position = localPosition;
        if (position.x == lastPosition.x && position.y == lastPosition.y)
            return;
        lastPosition = new(position.x, position.y);
        offset = lastPosition - anchorPoint;
    }

    /// <summary>Recalculates the size and position. If the rectangle has changed, the children are updated as well.</summary>
    void UpdateRect(bool isForced = false)
    {
        Rect parentRect = parent is RectTransform parentTransform ? parentTransform.rect : default;
        Vector2 anchorSize = anchorMax - anchorMin;
        anchorPoint = parentRect.position + Vector2.Scale(parentRect.size, anchorMin + Vector2.Scale(anchorSize, pivot));
        Vector2 position = anchorPoint + offset;
        if (isForced || !position.Equals(lastPosition))
        {
            lastPosition = position;
            localPosition = new(position.x, position.y, localPosition.z);
        }
        Vector2 size = Vector2.Scale(parentRect.size, anchorSize) + sizeOffset;
        Rect previousRect = rect;
        rect = new(-pivot.x * size.x, -pivot.y * size.y, size.x, size.y);
        if (rect == previousRect)
            return;
        LayoutPass.MarkChildChanged(this);
        for (int i = 0; i < childCount; i++)
            (GetChild(i) as RectTransform)?.OnAttached();
        for (int i = 0; i < elements.Count; i++)
            elements[i].OnSizeChanged();
    }
}

/// <summary>A direction along a rectangle.</summary>
[ScriptApi]
public enum Axis
{
    Horizontal = 0,
    Vertical = 1,
}
