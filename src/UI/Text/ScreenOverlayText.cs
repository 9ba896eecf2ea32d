namespace Engine.UI;

/// <summary>Displays a few lines of text over everything else on the screen. Neither scripts nor players can change it.</summary>
/// <param name="position">The position in pixels, from the upper left corner of the window.</param>
public sealed class ScreenOverlayText(Vector2 position, Vector2 size)
{
    const int TopSortingOrder = short.MaxValue;

    Label? label;

    public void Show(string text)
    {
        if (!label.Exists())
            label = CreateLabel();
        label.text = text;
    }

    public void Hide()
    {
        if (label.Exists())
            Object.Destroy(label.canvas!.sceneObject);
        label = null;
    }

    Label CreateLabel()
    {
        Canvas canvas = new SceneObject("Screen Text").AddComponent<Canvas>();
        Object.DontDestroyOnLoad(canvas);
        canvas.referenceSize = Vector2.zero;
        canvas.sortingOrder = TopSortingOrder;
        Image background = canvas.rectTransform.AddElement<Image>(position, size);
        background.color = new(0f, 0f, 0f, 0.75f);
        Label newLabel = background.rectTransform.AddElement<Label>(new(8f, 6f), size - new Vector2(16f, 12f));
        newLabel.fontSize = 14f;
        newLabel.supportRichText = false;
        newLabel.raycastTarget = background.raycastTarget = false;
        return newLabel;
    }
}
