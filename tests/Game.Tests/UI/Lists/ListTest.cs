using Engine.UI;

namespace GameTests.Lists;

/// <summary>
/// The base class for tests of lists. Provides a view of 100 x 160 units and an item template of 100 x 40 units.
/// </summary>
public abstract class ListTest : UITest
{
    protected readonly ScrollView view;
    protected readonly RectTransform content;
    protected readonly RectTransform template;

    protected ListTest()
    {
        view = Add<Image>(0f, 0f, 100f, 160f).sceneObject.AddComponent<ScrollView>();
        content = view.content = Add<Image>(0f, 0f, 100f, 100f, view).rectTransform;
        template = Add<Image>(0f, 0f, 100f, 40f, content).rectTransform;
        template.sceneObject.AddComponent<CanvasGroup>();
    }

    /// <summary>Returns the active items from top to bottom.</summary>
    protected RectTransform[] ActiveItems() =>
        [
            .. Enumerable
                .Range(0, content.childCount)
                .Select(i => (RectTransform)content.GetChild(i))
                .Where(item => item.sceneObject.activeSelf)
                .OrderByDescending(item => item.anchoredPosition.y)
                .ThenBy(item => item.anchoredPosition.x),
        ];
}
