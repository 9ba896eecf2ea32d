namespace Engine.UI;

/// <summary>Displays a few lines of text over everything else on the screen. Neither scripts nor players can change it.</summary>
/// <param name="place">The position in pixels, from the upper left corner of the window.</param>
public sealed class ScreenText(Vector2 place, Vector2 size)
{
    const int OnTop = short.MaxValue;

    Label? label;

    public void Show(string text)
    {
        if (!label.Exists())
            label = Make();
        label.text = text;
    }

    public void Hide()
    {
        if (label.Exists())
            Object.Destroy(label.canvas!.sceneObject);
        label = null;
    }

    Label Make()
    {
        Canvas canvas = new SceneObject("Screen Text").AddComponent<Canvas>();
        Object.DontDestroyOnLoad(canvas);
        canvas.referenceSize = Vector2.zero;
        canvas.sortingOrder = OnTop;
        Image ground = canvas.rectTransform.AddBox<Image>(place, size);
        ground.color = new(0f, 0f, 0f, 0.75f);
        Label made = ground.rectTransform.AddBox<Label>(new(8f, 6f), size - new Vector2(16f, 12f));
        made.fontSize = 14f;
        made.supportRichText = false;
        made.raycastTarget = ground.raycastTarget = false;
        return made;
    }
}
