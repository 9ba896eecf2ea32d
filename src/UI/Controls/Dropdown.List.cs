using Engine.Events;
using Engine.Platform;

namespace Engine.UI;

// The open list. It is displayed over everything else, and a press outside closes it.
public partial class Dropdown
{
    const int TopSortingOrder = 30000;
    const float ListSpacing = 2f;

    /// <summary>The maximum number of visible entries in the default list.</summary>
    const int MaxVisibleEntries = 8;

    /// <summary>The height of the list if there is enough space.</summary>
    float listHeight;

    public void Show()
    {
        if (isShown || !IsActive() || !IsInteractable() || options.Count == 0 || canvas is null)
            return;
        bool usesDefaultTemplate = !template.Exists();
        RectTransform listTemplate = template.Exists() ? template : CreateTemplate();
        list = Instantiate(listTemplate, transform).sceneObject;
        if (usesDefaultTemplate)
            Destroy(listTemplate.sceneObject);
        list.name = "List";
        list.SetActive(true);
        BringToFront(list, TopSortingOrder);
        if (list.GetComponentInChildren<Button>() is not { } entry)
        {
            Debug.LogError("The template of a dropdown has no Button for the entries of the list.", this);
            Hide();
            return;
        }
        AddEntries(entry);
        listHeight = ((RectTransform)list.transform).rect.height;
        PositionList();
        // Scroll to the selected option.
        list.GetComponentInChildren<ScrollView>()?.verticalNormalizedPosition =
            1f - (float)selectedIndex / Math.Max(options.Count - 1, 1);
        blocker = DropdownBlocker.Create(this);
        BringToFront(blocker, TopSortingOrder - 1);
    }

    public void Hide()
    {
        Destroy(list);
        Destroy(blocker);
        list = blocker = null;
    }

    /// <summary>Displays an object over everything else and excludes it from layouts.</summary>
    static void BringToFront(SceneObject target, int order)
    {
        target.GetOrAddComponent<LayoutElement>().ignoreLayout = true;
        Canvas ownCanvas = target.GetOrAddComponent<Canvas>();
        (ownCanvas.overrideSorting, ownCanvas.sortingOrder, ownCanvas.IsPopup) = (true, order, true);
    }

    void AddEntries(Button entryTemplate)
    {
        var content = (RectTransform)entryTemplate.transform.parent!;
        float height = entryTemplate.rectTransform.rect.height;
        for (int i = 0; i < options.Count; i++)
        {
            int index = i;
            Button entry = Instantiate(entryTemplate, content);
            entry.name = options[i].text;
            entry.rectTransform.anchoredPosition = entryTemplate.rectTransform.anchoredPosition - new Vector2(0f, i * height);
            Image? image = Array.Find(
                entry.sceneObject.GetComponentsInChildren<Image>(true),
                candidate => candidate != entry.targetGraphic
            );
            options[i].DisplayIn(entry.sceneObject.GetComponentInChildren<Label>(true), image);
            entry.onClick.AddListener(() => SelectOption(index));
            var cancelTrigger = new TriggerEntry { kind = EventKind.Cancel };
            cancelTrigger.callback.AddListener(_ => CloseByKey());
            entry.sceneObject.GetOrAddComponent<EventTrigger>().triggers.Add(cancelTrigger);
            if (i == selectedIndex)
                entry.Select();
        }
        entryTemplate.sceneObject.SetActive(false);
        content.SetSizeWithCurrentAnchors(Axis.Vertical, options.Count * height);
        // Do not make the list higher than its entries.
        var listTransform = (RectTransform)list!.transform;
        if (listTransform.rect.height > options.Count * height)
            listTransform.SetSizeWithCurrentAnchors(Axis.Vertical, options.Count * height);
    }

    void SelectOption(int index)
    {
        CloseByKey();
        value = index;
    }

    /// <summary>
    /// Closes the list. If a key has closed it, the key is consumed, so that the game does not react to it as well.
    /// </summary>
    void CloseByKey()
    {
        foreach (KeyCode key in (ReadOnlySpan<KeyCode>)[KeyCode.Escape, KeyCode.Return, KeyCode.KeypadEnter])
            InputEvents.MarkKeyUsed(key);
        Close();
    }

    /// <summary>Closes the list and selects the dropdown again.</summary>
    void Close()
    {
        Hide();
        Select();
    }

    /// <summary>
    /// Positions the list below the dropdown, or above it if the space below is too small and there is more above. Limits the
    /// height of the list to the available space.
    /// </summary>
    internal void PositionList()
    {
        var listTransform = (RectTransform)list!.transform;
        RectTransform screen = canvas!.rootCanvas.rectTransform;
        Rect ownRect = rectTransform.rect;
        float lower = GetScreenHeight(ownRect.yMin),
            upper = GetScreenHeight(ownRect.yMax);
        float spaceBelow = lower - screen.rect.yMin,
            spaceAbove = screen.rect.yMax - upper;
        float unit = (upper - lower) / ownRect.height;
        float height = listHeight;
        bool isAbove = (height + ListSpacing) * unit > spaceBelow && spaceAbove > spaceBelow;
        float availableHeight = (isAbove ? spaceAbove : spaceBelow) / unit - ListSpacing;
        // The available space is unknown if the dropdown is upside down.
        if (unit > 0f && height > availableHeight)
            height = MathF.Max(availableHeight, ownRect.height);

        float edge = isAbove ? 1f : 0f;
        (listTransform.anchorMin, listTransform.anchorMax) = (
            new(listTransform.anchorMin.x, edge),
            new(listTransform.anchorMax.x, edge)
        );
        listTransform.pivot = new(listTransform.pivot.x, 1f - edge);
        listTransform.anchoredPosition = new(listTransform.anchoredPosition.x, isAbove ? ListSpacing : -ListSpacing);
        listTransform.SetSizeWithCurrentAnchors(Axis.Vertical, height);

        float GetScreenHeight(float y) => screen.InverseTransformPoint(transform.TransformPoint(new(0f, y, 0f))).y;
    }

    RectTransform CreateTemplate()
    {
        float height = rectTransform.rect.height;
        Image background = CreateChild<Image>(
            transform,
            new(0f, height * Math.Min(options.Count, MaxVisibleEntries)),
            new(0f, 0f),
            new(1f, 0f),
            1f
        );
        background.sceneObject.SetActive(false);
        background.sceneObject.AddComponent<RectMask>();
        RectTransform content = CreateChild<CanvasGroup>(
            background.transform,
            Vector2.zero,
            new(0f, 1f),
            Vector2.one,
            1f
        ).rectTransform;
        ScrollView view = background.sceneObject.AddComponent<ScrollView>();
        (view.content, view.horizontal) = (content, false);
        Image entry = CreateChild<Image>(content, new(0f, height), new(0f, 1f), Vector2.one, 1f);
        Button button = entry.sceneObject.AddComponent<Button>();
        button.targetGraphic = entry;
        Label label = CreateChild<Label>(entry.transform, new(-16f, 0f), Vector2.zero, Vector2.one, 0.5f);
        label.alignment = Alignment.MiddleLeft;
        label.color = captionText.Exists() ? captionText.color : Color.black;
        if (captionText.Exists())
            (label.font, label.fontSize) = (captionText.font, captionText.fontSize);
        if (targetGraphic.Exists())
            background.color = entry.color = targetGraphic.color;
        return background.rectTransform;
    }

    static T CreateChild<T>(Transform parent, Vector2 size, Vector2 anchorMin, Vector2 anchorMax, float pivot)
        where T : UIComponent
    {
        T component = new SceneObject(typeof(T).Name).AddComponent<T>();
        RectTransform componentTransform = component.rectTransform;
        componentTransform.SetParent(parent, worldPositionStays: false);
        (componentTransform.anchorMin, componentTransform.anchorMax, componentTransform.pivot) = (
            anchorMin,
            anchorMax,
            new(0.5f, pivot)
        );
        (componentTransform.sizeDelta, componentTransform.anchoredPosition) = (size, Vector2.zero);
        return component;
    }
}

/// <summary>An invisible element behind the open list and in front of everything else. A press on it closes the list.</summary>
sealed class DropdownBlocker : Graphic, IPointerDownHandler
{
    Dropdown? owner;

    public static SceneObject Create(Dropdown owner)
    {
        DropdownBlocker blocker = new SceneObject("Blocker").AddComponent<DropdownBlocker>();
        blocker.owner = owner;
        RectTransform blockerTransform = blocker.rectTransform;
        blockerTransform.SetParent(owner.canvas!.rootCanvas.transform, worldPositionStays: false);
        (blockerTransform.anchorMin, blockerTransform.anchorMax, blockerTransform.sizeDelta) = (
            Vector2.zero,
            Vector2.one,
            Vector2.zero
        );
        return blocker.sceneObject;
    }

    public void OnPointerDown(PointerEventData eventData) => owner!.Hide();

    /// <summary>
    /// Moves the list with its dropdown, for example while a panel slides in. Closes the list if the dropdown is disabled or no
    /// longer displayed.
    /// </summary>
    public override void LateUpdate()
    {
        if (owner is not { isShown: true })
            return;
        if (owner.canvas is not null && owner.IsInteractable())
            owner.PositionList();
        else
            owner.Hide();
    }

    protected override void OnPopulateMesh(MeshBuilder vh) { }
}
