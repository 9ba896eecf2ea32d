namespace Engine.UI;

/// <summary>
/// Draws the caret and the selection of an input field, and underlines the text that an input method is composing. All positions
/// are in the local space of the label.
/// </summary>
sealed class CaretMark : MaskableGraphic
{
    public const float Width = 2f;

    public readonly List<Rect> Selected = [];
    public readonly List<Rect> Composed = [];
    public Rect Caret;
    public Color CaretColor;
    public Color SelectionColor;

    public bool IsCaretSeen
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            SetVerticesDirty();
        }
    }

    public static CaretMark Make(Label label)
    {
        CaretMark mark = new SceneObject("Caret").AddComponent<CaretMark>();
        mark.raycastTarget = false;
        RectTransform place = mark.rectTransform;
        place.SetParent(label.transform, worldPositionStays: false);
        (place.anchorMin, place.anchorMax) = (Vector2.zero, Vector2.one);
        (place.pivot, place.sizeDelta, place.anchoredPosition) = (label.rectTransform.pivot, Vector2.zero, Vector2.zero);
        return mark;
    }

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        // Lines that are thinner than a pixel could be invisible.
        float pixel = canvas?.pixelsPerUnit is > 0f and var density ? 1f / density : 0f;
        foreach (Rect place in Selected)
            vh.AddRectangle(place, default, SelectionColor);
        foreach (Rect place in Composed)
            vh.AddRectangle(new(place.x, place.y, place.width, MathF.Max(1f, pixel)), default, CaretColor);
        if (IsCaretSeen)
            vh.AddRectangle(new(Caret.x, Caret.y, MathF.Max(Width, pixel), Caret.height), default, CaretColor);
    }
}
