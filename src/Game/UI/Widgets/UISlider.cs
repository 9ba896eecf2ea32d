using Engine.Events;

namespace Engine.UI;

/// <summary>
/// A slider that sets a number. The player moves its handle with the pointer or the arrow keys. The handle and the fill area are
/// positioned with their anchors, so the parent of each must be as long as the slider's track.
/// </summary>
[ScriptApi]
public sealed class UISlider : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    /// <summary>The fraction of the range by which an arrow key changes the value.</summary>
    const float KeyStep = 0.1f;

    [Stored("value")]
    float chosen;

    /// <summary>
    /// The distance between the pointer and the handle when the handle was pressed, as a fraction of the track.
    /// </summary>
    float grip;

    /// <summary>
    /// Whether the slider has been enabled since it was pressed. A slider that was disabled may belong to another entry of a list
    /// now.
    /// </summary>
    bool isHeld;

    public SliderEvent onValueChanged = new();

    [Stored]
    public float minValue
    {
        get;
        set => Change(ref field, value);
    }

    [Stored]
    public float maxValue
    {
        get;
        set => Change(ref field, value);
    } = 1f;

    [Stored]
    public bool wholeNumbers
    {
        get;
        set => Change(ref field, value);
    }

    /// <summary>Gets or sets the orientation: horizontal from left to right, or vertical from bottom to top.</summary>
    [Stored]
    public Axis axis
    {
        get;
        set => Change(ref field, value);
    }

    /// <summary>Gets or sets whether the slider is reversed: from right to left, or from top to bottom.</summary>
    [Stored]
    public bool reversed
    {
        get;
        set => Change(ref field, value);
    }

    [Stored]
    public RectTransform? fillRect
    {
        get;
        set => Change(ref field, value);
    }

    [Stored]
    public RectTransform? handleRect
    {
        get;
        set => Change(ref field, value);
    }

    public float value
    {
        get => chosen;
        set => Set(value, true);
    }

    /// <summary>Gets or sets the value as a fraction of the range, from 0 to 1.</summary>
    public float normalizedValue
    {
        get => Mathf.InverseLerp(minValue, maxValue, chosen);
        set => this.value = Mathf.Lerp(minValue, maxValue, value);
    }

    /// <summary>Gets the position of the handle on the track, from 0 to 1.</summary>
    float ShownPart => reversed ? 1f - normalizedValue : normalizedValue;

    public void SetValueWithoutNotify(float value) => Set(value, false);

    public override void OnEnable()
    {
        base.OnEnable();
        Set(chosen, false);
        Show();
    }

    public override void OnDisable()
    {
        isHeld = false;
        base.OnDisable();
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (eventData.button != 0 || !IsInteractable())
            return;
        grip = 0f;
        if (handleRect.Exists() && handleRect.ContainsScreenPoint(eventData.position, eventData.pressCamera))
            grip = PartAt(eventData) - ShownPart ?? 0f;
        else
            Follow(eventData);
    }

    public void OnInitializePotentialDrag(PointerEventData eventData)
    {
        eventData.useDragThreshold = false;
        isHeld = true;
    }

    public void OnDrag(PointerEventData eventData)
    {
        // Without its canvas, the slider cannot convert the position of the pointer correctly.
        if (isHeld && eventData.button == 0 && IsActive() && canvas is not null && IsInteractable())
            Follow(eventData);
    }

    /// <summary>Changes the value if the direction is along the slider. Other directions select the next control.</summary>
    public override void OnMove(MoveEventData eventData)
    {
        Vector2 way = OnSlider(eventData.direction);
        bool isAlong = MathF.Abs(Along(way)) > 0.7f * way.magnitude;
        if (!isAlong || !IsInteractable())
            base.OnMove(eventData);
        else
            value += (Along(way) > 0f != reversed ? 1f : -1f) * (wholeNumbers ? 1f : (maxValue - minValue) * KeyStep);
    }

    /// <summary>Converts a direction on the screen to the local space of the slider, which may be rotated or mirrored.</summary>
    Vector2 OnSlider(Vector2 direction)
    {
        if (canvas?.rootCanvas.transform is not { } screen)
            return direction;
        Vector3 way =
            transform.InverseTransformPoint(screen.TransformPoint(direction))
            - transform.InverseTransformPoint(screen.TransformPoint(Vector3.zero));
        return new(way.x, way.y);
    }

    float Along(Vector2 v) => axis == Axis.Horizontal ? v.x : v.y;

    void Follow(PointerEventData eventData)
    {
        if (PartAt(eventData) - grip is not { } part)
            return;
        part = Mathf.Clamp01(part);
        normalizedValue = reversed ? 1f - part : part;
    }

    /// <summary>
    /// Returns the position of the pointer on the track, from 0 at the left or lower end to 1. Returns null if it cannot be
    /// determined.
    /// </summary>
    float? PartAt(PointerEventData eventData)
    {
        RectTransform track = (handleRect.Exists() ? handleRect : fillRect)?.parent as RectTransform ?? rectTransform;
        float length = Along(track.rect.size);
        return length > 0f && track.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point)
            ? Along(point - track.rect.position) / length
            : null;
    }

    void Change<T>(ref T field, T value)
    {
        field = value;
        Set(chosen, true);
        Show();
    }

    void Set(float wanted, bool sendCallback)
    {
        wanted = MathF.Max(minValue, MathF.Min(maxValue, wanted));
        if (wholeNumbers)
            wanted = MathF.Round(wanted);
        if (chosen == wanted || float.IsNaN(wanted))
            return;
        chosen = wanted;
        Show();
        if (sendCallback)
            onValueChanged.Invoke(chosen);
    }

    void Show()
    {
        float part = ShownPart;
        if (fillRect.Exists())
            Anchor(fillRect, reversed ? part : 0f, reversed ? 1f : part);
        if (handleRect.Exists())
            Anchor(handleRect, part, part);
    }

    void Anchor(RectTransform part, float from, float to)
    {
        (part.anchorMin, part.anchorMax) =
            axis == Axis.Horizontal
                ? (new Vector2(from, part.anchorMin.y), new Vector2(to, part.anchorMax.y))
                : (new Vector2(part.anchorMin.x, from), new Vector2(part.anchorMax.x, to));
    }
}

/// <summary>An event with the new value of a slider.</summary>
[ScriptApi]
public sealed class SliderEvent : ValueEvent<float>;
