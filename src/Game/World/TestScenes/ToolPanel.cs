/*
 * Creates its own canvas and puts each text or button on it as a dark rectangle with a label
 * inside. The caller chooses the bounds of each element and calls Remove to destroy them all
 * together with the canvas.
 */
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>
/// Labels and buttons in front of all other UI, for development tools. Positions are in pixels from the upper left corner.
/// </summary>
sealed class ToolPanel
{
    static readonly Color backgroundColor = new(0.12f, 0.12f, 0.12f, 0.75f);

    readonly Canvas canvas = new SceneObject("Tool Panel").AddComponent<Canvas>();

    internal ToolPanel()
    {
        canvas.referenceSize = Vector2.zero;
        canvas.sortingOrder = short.MaxValue;
    }

    /// <summary>
    /// Returns the label without text, so that the caller can set and update it.
    /// </summary>
    internal Label AddText(Rect bounds) => AddLabel(AddBackground(bounds));

    internal void AddButton(Rect bounds, string text, Action onClick)
    {
        Image background = AddBackground(bounds);
        // The button is on the background, so the whole rectangle reacts to clicks.
        background.sceneObject.AddComponent<Button>().onClick.AddListener(onClick);
        AddLabel(background).text = text;
    }

    internal void Remove()
    {
        // The canvas may already be gone, for example after its scene was unloaded.
        if (canvas.Exists())
            Engine.Object.Destroy(canvas.sceneObject);
    }

    Image AddBackground(Rect bounds)
    {
        Image background = canvas.rectTransform.AddElement<Image>(bounds.position, bounds.size);
        background.color = backgroundColor;
        return background;
    }

    /// <summary>
    /// Stretches the label over the background but 8 units narrower, so a 100 wide background gets
    /// a 92 wide label.
    /// </summary>
    static Label AddLabel(Image background)
    {
        Label label = new SceneObject("Text").AddComponent<Label>();
        RectTransform rectTransform = label.rectTransform;
        rectTransform.SetParent(background.transform, worldPositionStays: false);
        (rectTransform.anchorMin, rectTransform.anchorMax, rectTransform.sizeDelta) = (Vector2.zero, Vector2.one, new(-8f, 0f));
        (label.fontSize, label.alignment, label.raycastTarget) = (14f, Alignment.MiddleLeft, false);
        return label;
    }
}
