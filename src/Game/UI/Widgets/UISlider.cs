using Engine.Events;

namespace Engine.UI;

/// <summary>
/// A slider that sets a number. The player moves its handle with the pointer or the arrow keys. The handle and the fill area are
/// positioned with their anchors, so the parent of each must be as long as the slider's track.
/// </summary>
[ScriptApi]
public sealed class UISlider : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    /// <summary>The fraction of the range by which an arrow key changes the value. Whole numbers change by 1 instead.</summary>
    const float KeyStep = 0.1f;

    [Stored("value")]
    float currentValue;

    /// <summary>
    /// The distance between the pointer and the handle when the handle was pressed, as a fraction of the track.
    /// </summary>
    float grabOffset;

    /// <summary>
    /// Whether the slider has not been disabled since it was pressed. A slider that was disabled may belong to another entry of
    /// a list now.
    /// </summary>
    bool isPressValid;

    public SliderEvent onValueChanged = new();

    [Stored]
    public float minValue
    {
        get;
        set => SetProperty(ref field, value);
    }

    [Stored]
    public float maxValue
    {
        get;
        set => SetProperty(ref field, value);
    } = 1f;

    [Stored]
    public bool wholeNumbers
    {
        get;
        set => SetProperty(ref field, value);
    }

    /// <summary>Gets or sets the orientation: horizontal from left to right, or vertical from bottom to top.</summary>
    [Stored]
    public Axis axis
    {
        get;
        set => SetProperty(ref field, value);
    }

    /// <summary>Gets or sets whether the slider is reversed: from right to left, or from top to bottom.</summary>
    [Stored]
    public bool reversed
    {
        get;
        set => SetProperty(ref field, value);
    }

    [Stored]
    public RectTransform? fillRect
    {
        get;
        set => SetProperty(ref field, value);
    }

    [Stored]
    public RectTransform? handleRect
    {
        get;
        set => SetProperty(ref field, value);
    }

    public float value
    {
        get => currentValue;
        set => SetValue(value, true);
    }

    /// <summary>Gets or sets the value as a fraction of the range, from 0 to 1.</summary>
    public float normalizedValue
    {
        get => Mathf.InverseLerp(minValue, maxValue, currentValue);
        set => this.value = Mathf.Lerp(minValue, maxValue, value);
    }

    /// <summary>Gets the position of the handle on the track, from 0 to 1.</summary>
    float HandlePosition => reversed ? 1f - normalizedValue : normalizedValue;

    public void SetValueWithoutNotify(float value) => SetValue(value, false);

    public override void OnEnable()
    {
        base.OnEnable();
        SetValue(currentValue, false);
        UpdateHandle();
    }

    public override void OnDisable()
    {
        isPressValid = false;
        base.OnDisable();
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (eventData.button != 0 || !IsInteractable())
            return;
        grabOffset = 0f;
        if (handleRect.Exists() && handleRect.ContainsScreenPoint(eventData.position, eventData.pressCamera))
            grabOffset = GetPointerPosition(eventData) - HandlePosition ?? 0f;
        else
            MoveHandle(eventData);
    }

    public void OnInitializePotentialDrag(PointerEventData eventData)
    {
        eventData.useDragThreshold = false;
        isPressValid = true;
    }

    public void OnDrag(PointerEventData eventData)
    {
        // Without its canvas, the slider cannot convert the position of the pointer correctly.
        if (isPressValid && eventData.button == 0 && IsActive() && canvas is not null && IsInteractable())
            MoveHandle(eventData);
    }

    /// <summary>Changes the value if the direction is along the slider. Other directions select the next control.</summary>
    public override void OnMove(MoveEventData eventData)
    {
        Vector2 direction = ToLocalDirection(eventData.direction);
        bool isAlongAxis = MathF.Abs(GetAxisValue(direction)) > 0.7f * direction.magnitude;
        if (!isAlongAxis || !IsInteractable())
            base.OnMove(eventData);
        else
            value +=
                (GetAxisValue(direction) > 0f != reversed ? 1f : -1f) * (wholeNumbers ? 1f : (maxValue - minValue) * KeyStep);
    }

    /// <summary>Converts a direction on the screen to the local space of the slider, which may be rotated or mirrored.</summary>
    Vector2 ToLocalDirection(Vector2 direction)
    {
        if (canvas?.rootCanvas.transform is not { } root)
            return direction;
        Vector3 localDirection =
            transform.InverseTransformPoint(root.TransformPoint(direction))
            - transform.InverseTransformPoint(root.TransformPoint(Vector3.zero));
        return new(localDirection.x, localDirection.y);
    }

    float GetAxisValue(Vector2 v) => axis == Axis.Horizontal ? v.x : v.y;

    void MoveHandle(PointerEventData eventData)
    {
        if (GetPointerPosition(eventData) - grabOffset is not { } position)
            return;
        position = Mathf.Clamp01(position);
        normalizedValue = reversed ? 1f - position : position;
    }

    /// <summary>
    /// Returns the position of the pointer on the track, from 0 at the left or lower end to 1. Returns null if it cannot be
    /// determined.
    /// </summary>
    float? GetPointerPosition(PointerEventData eventData)
    {
        RectTransform track = (handleRect.Exists() ? handleRect : fillRect)?.parent as RectTransform ?? rectTransform;
        float length = GetAxisValue(track.rect.size);
        return length > 0f && track.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point)
            ? GetAxisValue(point - track.rect.position) / length
            : null;
    }

    void SetProperty<T>(ref T field, T value)
    {
        field = value;
        SetValue(currentValue, true);
        UpdateHandle();
    }

    void SetValue(float newValue, bool sendCallback)
    {
        newValue = MathF.Max(minValue, MathF.Min(maxValue, newValue));
        if (wholeNumbers)
            newValue = MathF.Round(newValue);
        if (currentValue == newValue || float.IsNaN(newValue))
            return;
        currentValue = newValue;
        UpdateHandle();
        if (sendCallback)
            onValueChanged.Invoke(currentValue);
    }

    void UpdateHandle()
    {
        float position = HandlePosition;
        if (fillRect.Exists())
            SetAnchors(fillRect, reversed ? position : 0f, reversed ? 1f : position);
        if (handleRect.Exists())
            SetAnchors(handleRect, position, position);
    }

    void SetAnchors(RectTransform element, float from, float to)
    {
        (element.anchorMin, element.anchorMax) =
            axis == Axis.Horizontal
                ? (new Vector2(from, element.anchorMin.y), new Vector2(to, element.anchorMax.y))
                : (new Vector2(element.anchorMin.x, from), new Vector2(element.anchorMax.x, to));
    }
}

/// <summary>An event with the new value of a slider.</summary>
[ScriptApi]
public sealed class SliderEvent : ValueEvent<float>;
