using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>
/// Labels and buttons in front of all other UI, for development tools. Positions are in pixels from the upper left corner.
/// </summary>
sealed class ToolPanel
{
    static readonly Color ground = new(0.12f, 0.12f, 0.12f, 0.75f);

    readonly Canvas canvas = new SceneObject("Tool Panel").AddComponent<Canvas>();

    internal ToolPanel()
    {
        canvas.referenceSize = Vector2.zero;
        canvas.sortingOrder = short.MaxValue;
    }

    internal Label AddText(Rect place) => Write(AddBoard(place));

    internal void AddButton(Rect place, string text, Action pressed)
    {
        Image board = AddBoard(place);
        board.sceneObject.AddComponent<Button>().onClick.AddListener(pressed);
        Write(board).text = text;
    }

    internal void Remove()
    {
        if (canvas.Exists())
            Engine.Object.Destroy(canvas.sceneObject);
    }

    Image AddBoard(Rect place)
    {
        Image board = canvas.rectTransform.AddBox<Image>(place.position, place.size);
        board.color = ground;
        return board;
    }

    static Label Write(Image board)
    {
        Label label = new SceneObject("Text").AddComponent<Label>();
        RectTransform box = label.rectTransform;
        box.SetParent(board.transform, worldPositionStays: false);
        (box.anchorMin, box.anchorMax, box.sizeDelta) = (Vector2.zero, Vector2.one, new(-8f, 0f));
        (label.fontSize, label.alignment, label.raycastTarget) = (14f, Alignment.MiddleLeft, false);
        return label;
    }
}
