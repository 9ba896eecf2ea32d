using Engine.Events;

namespace Engine.UI;

/// <summary>
/// Chooses a number by the place of a handle, which the pointer or the arrow keys move. The handle and what fills the way to it are moved
/// by their anchors: each stands in a rectangle that is as long as the way.
/// </summary>
[ScriptApi]
public sealed class UISlider : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    /// <summary>The part of the range that an arrow key moves it by.</summary>
    const float KeyStep = 0.1f;

    [Stored("minValue")]
    float least;

    [Stored("maxValue")]
    float most = 1f;

    [Stored("wholeNumbers")]
    bool isWhole;

    [Stored("value")]
    float chosen;

    [Stored("axis")]
    Axis way;

    [Stored("reversed")]
    bool isReversed;

    [Stored("fillRect")]
    RectTransform? fill;

    [Stored("handleRect")]
    RectTransform? handle;

    /// <summary>How far from the middle of the handle it was taken.</summary>
    float grip;

    public SliderEvent onValueChanged = new();

    public float minValue
    {
        get => least;
        set => Change(ref least, value);
    }

    public float maxValue
    {
        get => most;
        set => Change(ref most, value);
    }

    public bool wholeNumbers
    {
        get => isWhole;
        set => Change(ref isWhole, value);
    }

    /// <summary>It goes from left to right, or upwards.</summary>
    public Axis axis
    {
        get => way;
        set => Change(ref way, value);
    }

    /// <summary>It goes from right to left, or downwards.</summary>
    public bool reversed
    {
        get => isReversed;
        set => Change(ref isReversed, value);
    }

    public RectTransform? fillRect
    {
        get => fill;
        set => Change(ref fill, value);
    }

    public RectTransform? handleRect
    {
        get => handle;
        set => Change(ref handle, value);
    }

    public float value
    {
        get => chosen;
        set => Set(value, true);
    }

    /// <summary>From 0 to 1.</summary>
    public float normalizedValue
    {
        get => Mathf.InverseLerp(least, most, chosen);
        set => this.value = Mathf.Lerp(least, most, value);
    }

    public void SetValueWithoutNotify(float value) => Set(value, false);

    [NoVAzaviz]
    public override void OnEnable()
    {
        base.OnEnable();
        Set(chosen, false);
        Show();
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (eventData.button != 0 || !IsInteractable())
            return;
        grip = 0f;
        if (handle.Exists() && handle.ContainsScreenPoint(eventData.position, eventData.pressCamera))
        {
            if (handle.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point))
                grip = Along(point - handle.rect.center);
        }
        else
            Follow(eventData);
    }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    public void OnDrag(PointerEventData eventData)
    {
        if (eventData.button == 0 && IsActive() && IsInteractable())
            Follow(eventData);
    }

    /// <summary>The keys along the slider move it, the others lead to the next control.</summary>
    public override void OnMove(MoveEventData eventData)
    {
        float step = Along(eventData.direction);
        if (step == 0f || !IsInteractable())
            base.OnMove(eventData);
        else
            value += (isReversed ? -step : step) * (isWhole ? 1f : (most - least) * KeyStep);
    }

    float Along(Vector2 v) => way == Axis.Horizontal ? v.x : v.y;

    void Follow(PointerEventData eventData)
    {
        RectTransform track = (handle.Exists() ? handle : fill)?.parent as RectTransform ?? rectTransform;
        if (!track.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point))
            return;
        float length = Along(track.rect.size);
        if (length <= 0f)
            return;
        float part = Mathf.Clamp01((Along(point - track.rect.position) - grip) / length);
        normalizedValue = isReversed ? 1f - part : part;
    }

    void Change<T>(ref T field, T value)
    {
        field = value;
        Set(chosen, true);
        Show();
    }

    void Set(float wanted, bool sendCallback)
    {
        wanted = MathF.Max(least, MathF.Min(most, wanted));
        if (isWhole)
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
        float part = isReversed ? 1f - normalizedValue : normalizedValue;
        if (fill.Exists())
            Anchor(fill, isReversed ? part : 0f, isReversed ? 1f : part);
        if (handle.Exists())
            Anchor(handle, part, part);
    }

    void Anchor(RectTransform part, float from, float to)
    {
        (part.anchorMin, part.anchorMax) =
            way == Axis.Horizontal
                ? (new Vector2(from, part.anchorMin.y), new Vector2(to, part.anchorMax.y))
                : (new Vector2(part.anchorMin.x, from), new Vector2(part.anchorMax.x, to));
    }
}

/// <summary>Brings the new number along.</summary>
[ScriptApi]
public sealed class SliderEvent : EngineEvent<float>;
