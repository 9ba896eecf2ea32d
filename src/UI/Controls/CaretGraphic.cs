namespace Engine.UI;

/// <summary>
/// Draws the caret and the selection of an input field, and underlines the text that an input method is composing. All positions
/// are in the local space of the label.
/// </summary>
sealed class CaretGraphic : MaskableGraphic
{
    public const float Width = 2f;

    public readonly List<Rect> SelectionAreas = [];
    public readonly List<Rect> CompositionAreas = [];
    public Rect CaretArea;
    public Color CaretColor;
    public Color SelectionColor;

    public bool IsCaretVisible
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

    public static CaretGraphic Create(Label label)
    {
        CaretGraphic caret = new SceneObject("Caret").AddComponent<CaretGraphic>();
        caret.raycastTarget = false;
        RectTransform caretTransform = caret.rectTransform;
        caretTransform.SetParent(label.transform, worldPositionStays: false);
        (caretTransform.anchorMin, caretTransform.anchorMax) = (Vector2.zero, Vector2.one);
        (caretTransform.pivot, caretTransform.sizeDelta, caretTransform.anchoredPosition) = (
            label.rectTransform.pivot,
            Vector2.zero,
            Vector2.zero
        );
        return caret;
    }

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        // Lines that are thinner than a pixel could be invisible.
        float pixel = canvas?.pixelsPerUnit is > 0f and var pixelsPerUnit ? 1f / pixelsPerUnit : 0f;
        foreach (Rect area in SelectionAreas)
            vh.AddRectangle(area, default, SelectionColor);
        foreach (Rect area in CompositionAreas)
            vh.AddRectangle(new(area.x, area.y, area.width, MathF.Max(1f, pixel)), default, CaretColor);
        if (IsCaretVisible)
            vh.AddRectangle(new(CaretArea.x, CaretArea.y, MathF.Max(Width, pixel), CaretArea.height), default, CaretColor);
    }
}
