using Engine.Events;
using Engine.Platform;

namespace Engine.UI;

// The open list. It is displayed over everything else, and a press outside closes it.
public partial class Dropdown
{
    const int OverAll = 30000;
    const float Gap = 2f;

    /// <summary>The maximum number of visible entries in the default list.</summary>
    const int MostSeen = 8;

    /// <summary>The height of the list if there is enough space.</summary>
    float listHeight;

    /// <summary>Opens the list.</summary>
    public void Show()
    {
        if (isShown || !IsActive() || !IsInteractable() || options.Count == 0 || canvas is null)
            return;
        bool isPlain = !template.Exists();
        RectTransform from = template.Exists() ? template : MakeTemplate();
        list = Instantiate(from, transform).sceneObject;
        if (isPlain)
            Destroy(from.sceneObject);
        list.name = "List";
        list.SetActive(true);
        Raise(list, OverAll);
        if (list.GetComponentInChildren<Button>() is not { } entry)
        {
            Debug.LogError("The template of a dropdown has no Button for the entries of the list.", this);
            Hide();
            return;
        }
        AddEntries(entry);
        listHeight = ((RectTransform)list.transform).rect.height;
        Place();
        // Scroll to the selected option.
        list.GetComponentInChildren<ScrollView>()?.verticalNormalizedPosition =
            1f - (float)chosen / Math.Max(options.Count - 1, 1);
        blocker = DropdownBlocker.Make(this);
        Raise(blocker, OverAll - 1);
    }

    /// <summary>Closes the list.</summary>
    public void Hide()
    {
        Destroy(list);
        Destroy(blocker);
        list = blocker = null;
    }

    /// <summary>Displays an object over everything else and excludes it from layouts.</summary>
    static void Raise(SceneObject o, int order)
    {
        o.GetOrAddComponent<LayoutElement>().ignoreLayout = true;
        Canvas own = o.GetOrAddComponent<Canvas>();
        (own.overrideSorting, own.sortingOrder, own.IsPopup) = (true, order, true);
    }

    void AddEntries(Button model)
    {
        var content = (RectTransform)model.transform.parent!;
        float height = model.rectTransform.rect.height;
        for (int i = 0; i < options.Count; i++)
        {
            int number = i;
            Button entry = Instantiate(model, content);
            entry.name = options[i].text;
            entry.rectTransform.anchoredPosition = model.rectTransform.anchoredPosition - new Vector2(0f, i * height);
            Image? image = Array.Find(
                entry.sceneObject.GetComponentsInChildren<Image>(true),
                each => each != entry.targetGraphic
            );
            options[i].ShowIn(entry.sceneObject.GetComponentInChildren<Label>(true), image);
            entry.onClick.AddListener(() => Choose(number));
            var escape = new TriggerEntry { kind = EventKind.Cancel };
            escape.callback.AddListener(_ => LeaveByKey());
            entry.sceneObject.GetOrAddComponent<EventTrigger>().triggers.Add(escape);
            if (i == chosen)
                entry.Select();
        }
        model.sceneObject.SetActive(false);
        content.SetSizeWithCurrentAnchors(Axis.Vertical, options.Count * height);
        // Do not make the list higher than its entries.
        var whole = (RectTransform)list!.transform;
        if (whole.rect.height > options.Count * height)
            whole.SetSizeWithCurrentAnchors(Axis.Vertical, options.Count * height);
    }

    void Choose(int number)
    {
        LeaveByKey();
        value = number;
    }

    /// <summary>
    /// Closes the list. If a key has closed it, the key is consumed, so that the game does not react to it as well.
    /// </summary>
    void LeaveByKey()
    {
        foreach (KeyCode key in (ReadOnlySpan<KeyCode>)[KeyCode.Escape, KeyCode.Return, KeyCode.KeypadEnter])
            InputEvents.TakeKey(key);
        Leave();
    }

    /// <summary>Closes the list and selects the dropdown again.</summary>
    void Leave()
    {
        Hide();
        Select();
    }

    /// <summary>
    /// Positions the list below the dropdown, or above it if there is only enough space there, and limits its height to the
    /// available space.
    /// </summary>
    internal void Place()
    {
        var shown = (RectTransform)list!.transform;
        RectTransform screen = canvas!.rootCanvas.rectTransform;
        Rect own = rectTransform.rect;
        float lower = HeightOnScreen(own.yMin),
            upper = HeightOnScreen(own.yMax);
        float below = lower - screen.rect.yMin,
            above = screen.rect.yMax - upper;
        float unit = (upper - lower) / own.height;
        float height = listHeight;
        bool isAbove = (height + Gap) * unit > below && above > below;
        float room = (isAbove ? above : below) / unit - Gap;
        // The available space is unknown if the dropdown is upside down.
        if (unit > 0f && height > room)
            height = MathF.Max(room, own.height);

        float edge = isAbove ? 1f : 0f;
        (shown.anchorMin, shown.anchorMax) = (new(shown.anchorMin.x, edge), new(shown.anchorMax.x, edge));
        shown.pivot = new(shown.pivot.x, 1f - edge);
        shown.anchoredPosition = new(shown.anchoredPosition.x, isAbove ? Gap : -Gap);
        shown.SetSizeWithCurrentAnchors(Axis.Vertical, height);

        float HeightOnScreen(float y) => screen.InverseTransformPoint(transform.TransformPoint(new(0f, y, 0f))).y;
    }

    RectTransform MakeTemplate()
    {
        float height = rectTransform.rect.height;
        Image own = Add<Image>(transform, new(0f, height * Math.Min(options.Count, MostSeen)), new(0f, 0f), new(1f, 0f), 1f);
        own.sceneObject.SetActive(false);
        own.sceneObject.AddComponent<RectMask>();
        RectTransform content = Add<CanvasGroup>(own.transform, Vector2.zero, new(0f, 1f), Vector2.one, 1f).rectTransform;
        ScrollView view = own.sceneObject.AddComponent<ScrollView>();
        (view.content, view.horizontal) = (content, false);
        Image entry = Add<Image>(content, new(0f, height), new(0f, 1f), Vector2.one, 1f);
        Button button = entry.sceneObject.AddComponent<Button>();
        button.targetGraphic = entry;
        Label label = Add<Label>(entry.transform, new(-16f, 0f), Vector2.zero, Vector2.one, 0.5f);
        label.alignment = Alignment.MiddleLeft;
        label.color = captionText.Exists() ? captionText.color : Color.black;
        if (captionText.Exists())
            (label.font, label.fontSize) = (captionText.font, captionText.fontSize);
        if (targetGraphic.Exists())
            own.color = entry.color = targetGraphic.color;
        return own.rectTransform;
    }

    static T Add<T>(Transform parent, Vector2 size, Vector2 anchorMin, Vector2 anchorMax, float pivot)
        where T : UIComponent
    {
        T added = new SceneObject(typeof(T).Name).AddComponent<T>();
        RectTransform place = added.rectTransform;
        place.SetParent(parent, worldPositionStays: false);
        (place.anchorMin, place.anchorMax, place.pivot) = (anchorMin, anchorMax, new(0.5f, pivot));
        (place.sizeDelta, place.anchoredPosition) = (size, Vector2.zero);
        return added;
    }
}

/// <summary>An invisible element behind the open list and in front of everything else. A press on it closes the list.</summary>
sealed class DropdownBlocker : Graphic, IPointerDownHandler
{
    Dropdown? owner;

    public static SceneObject Make(Dropdown owner)
    {
        DropdownBlocker made = new SceneObject("Blocker").AddComponent<DropdownBlocker>();
        made.owner = owner;
        RectTransform place = made.rectTransform;
        place.SetParent(owner.canvas!.rootCanvas.transform, worldPositionStays: false);
        (place.anchorMin, place.anchorMax, place.sizeDelta) = (Vector2.zero, Vector2.one, Vector2.zero);
        return made.sceneObject;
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
            owner.Place();
        else
            owner.Hide();
    }

    protected override void OnPopulateMesh(MeshBuilder vh) { }
}
