using Engine;
using Engine.Events;
using Engine.UI;

namespace VoskEngine;

// The update of the list in each frame, and its items.
public abstract partial class BaseScrollList
{
    readonly ScrollListAdapter _proxy;

    /// <summary>The inactive items that can be reused, oldest first.</summary>
    readonly List<ScrollListItem> _recycledItems = [];
    readonly List<ScrollListItem> useless = [];

    /// <summary>During a refresh: the items of the previous refresh that were not reused yet.</summary>
    Dictionary<ScrollListItemModel, ScrollListItem> formerItems = [];
    Vector2 formerPlace;

    /// <summary>
    /// The value of <see cref="reorderings"/> for which the indices of the items are valid; -1 during a refresh.
    /// </summary>
    int shownOrder;

    /// <summary>Gets the visible entries and their items.</summary>
    public Dictionary<ScrollListItemModel, ScrollListItem> _showingItems { get; private set; } = [];

    /// <summary>Sets the size of the content to the size that all entries need.</summary>
    public abstract void ResizeContent(UpdateData updateConfig);

    /// <summary>Assigns an item to each visible entry and positions it.</summary>
    public abstract void Refresh(UpdateData updateConfig, out int lastStartIndex);

    /// <summary>Stores the size that a script has set for an item. Returns whether the other items must move.</summary>
    public abstract bool AdjustmentItemSize(ScrollListItem item);

    private protected void SetContentSize(float x, float y)
    {
        content.SetSizeWithCurrentAnchors(Axis.Horizontal, x);
        content.SetSizeWithCurrentAnchors(Axis.Vertical, y);
    }

    /// <summary>Updates the size of the content before the regular update of the list.</summary>
    private protected void UpdateContentSize()
    {
        CheckItemSizes();
        UpdateViewportSize();
        if (_updateData.isResizeContent)
            ResizeContent(_updateData);
    }

    void Update()
    {
        if (!content.Exists() || !itemPrefab.Exists())
            return;
        CheckItemSizes();
        Vector2 formerView = viewportSize;
        UpdateViewportSize();
        // The viewport has no size before the first layout of the screen.
        if (viewportSize.Equals(Vector2.zero))
            return;
        // Refresh if the content was moved, by a player or by a script.
        _updateData.isRefresh |= !content.anchoredPosition.Equals(formerPlace);
        for (int round = 0; round < Placing.MostRounds && (_updateData.isRefresh || _updateData.isResizeContent); round++)
        {
            UpdateData update = _updateData;
            _updateData.Reset();
            if (update.isResizeContent)
            {
                update.tempLastContentRect = content.rect;
                ResizeContent(update);
                Vector2 hidden = content.rect.size - viewportSize,
                    formerlyHidden = update.tempLastContentRect.size - formerView;
                bool isShorter = hidden.x < formerlyHidden.x || hidden.y < formerlyHidden.y;
                if (isShorter && update.keepPaddingType != EKeepPaddingType.END)
                    scrollRect.KeepInside();
                Listeners.Call(onRebuildContent);
            }
            if (update.isRefresh)
            {
                int order = reorderings;
                shownOrder = -1;
                Refresh(update, out int first);
                lastStartIndex = first;
                shownOrder = order;
                formerPlace = content.anchoredPosition;
                Listeners.Call(onRefresh);
            }
            if (IsDestroyed || !content.Exists())
                return;
        }
        CheckItemSizes();
    }

    private protected void UpdateViewportSize()
    {
        Vector2 size = scrollRect.view.rect.size;
        if (size.Equals(viewportSize))
            return;
        var more = Vector2.Scale(size - viewportSize, stretch);
        viewportSize = size;
        MarkDirty(isResizeContent: true, EKeepPaddingType.NONE);
        if (!more.Equals(Vector2.zero))
            Stretch(more);
    }

    /// <summary>Increases the size of all entries, including those that are not visible.</summary>
    void Stretch(Vector2 more)
    {
        itemDefaultfSize += more;
        foreach (ScrollListItemModel model in _itemModels)
            model.Stretch(more);
        foreach (ScrollListItem item in _showingItems.Values)
            if (item.Exists())
                (item.width, item.height) = (item.width + more.x, item.height + more.y);
    }

    /// <summary>
    /// Stores the sizes that scripts have set for items. This must happen before an item is recycled or assigned to another
    /// entry.
    /// </summary>
    void CheckItemSizes()
    {
        if (shownOrder != reorderings)
            return;
        bool isOld = false;
        foreach (ScrollListItem item in _showingItems.Values)
            isOld |= item.Exists() && AdjustmentItemSize(item);
        if (isOld)
            MarkDirty(isResizeContent: true, EKeepPaddingType.NONE);
    }

    /// <summary>Starts a refresh: the current items become the previous ones.</summary>
    private protected void BeginItems() => (formerItems, _showingItems) = (_showingItems, formerItems);

    /// <summary>
    /// Displays an entry at a position. Uses its previous item, a recycled item or a new one, in this order. Returns false if a
    /// callback has changed the order of the entries, so that the refresh must start again.
    /// </summary>
    private protected bool CreateItem(int dataIdx, Vector2 place, out ScrollListItem item)
    {
        ScrollListItemModel model = _itemModels[dataIdx];
        int order = reorderings;
        if (formerItems.Remove(model, out item!) && item.Exists())
        {
            Show(model, item, place);
            if (item.index != dataIdx)
                Fill(item, model, dataIdx);
        }
        else if (TakeRecycled(model, dataIdx, out bool isSame) is { } found)
        {
            item = found;
            if (isSame)
                TakeSize(item, model);
            Show(model, item, place);
            if (isSame)
            {
                item.sceneObject.SetActive(true);
                RenderItem(item, model.data, dataIdx, isFresh: false);
            }
            else
            {
                Placing.PutAway(item.sceneObject);
                Listeners.Call(onItemBeforeReuse, item, static (call, item) => call(item));
                Fill(item, model, dataIdx);
            }
        }
        else
        {
            item = MakeItem();
            Show(model, item, place);
            Listeners.Call(onInitRender, (item, dataIdx), static (call, made) => call(made.item, made.dataIdx));
            Fill(item, model, dataIdx);
        }
        return order == reorderings && content.Exists();
    }

    /// <summary>Recycles or destroys the items of entries that are no longer visible.</summary>
    private protected void RecycleUselessItems()
    {
        useless.AddRange(formerItems.Values);
        formerItems.Clear();
        for (int i = 0; i < useless.Count; i++)
        {
            ScrollListItem item = useless[i];
            // A callback of a deactivated item may clear the entire list, which recycles the remaining items.
            if (!item.Exists() || _recycledItems.Contains(item))
                continue;
            if (_recycledItems.Count < recycleCountLimit)
            {
                item.sceneObject.SetActive(false);
                TakeBack(item);
                _recycledItems.Add(item);
            }
            else
                Engine.Object.Destroy(item.sceneObject);
        }
        useless.Clear();
    }

    /// <summary>
    /// Makes an item a child of the content again. Scripts may have moved it out of the list, for example while it was dragged.
    /// </summary>
    void TakeBack(ScrollListItem item)
    {
        if (item.Exists())
            item.transform.SetParent(content);
    }

    /// <summary>Cancels the refresh. The next round checks the items that were not reused yet.</summary>
    private protected void KeepFormerItems()
    {
        foreach (var (model, item) in formerItems)
            _showingItems.TryAdd(model, item);
        formerItems.Clear();
    }

    /// <summary>
    /// Sets the size of a recycled item that displays the same value as before. The size of its entry may have changed in the
    /// meantime. A new entry that a script has added again has the default size, and the script will not resize the item a second
    /// time, so the previous change is kept.
    /// </summary>
    static void TakeSize(ScrollListItem item, ScrollListItemModel model)
    {
        ScrollListItemModel former = item.model!;
        item.width = model.width + (model.width == model.usual.x ? former.width - former.usual.x : 0f);
        item.height = model.height + (model.height == model.usual.y ? former.height - former.usual.y : 0f);
    }

    void Show(ScrollListItemModel model, ScrollListItem item, Vector2 place)
    {
        _showingItems[model] = item;
        item.model = model;
        item.rectTransform.anchoredPosition = place;
    }

    void Fill(ScrollListItem item, ScrollListItemModel model, int dataIdx)
    {
        // The previous callback may have removed the item.
        if (!item.Exists() || _showingItems.GetValueOrDefault(model) != item)
            return;
        item.name = $"item_{dataIdx}";
        (item.index, item.data) = (dataIdx, model.data);
        (item.width, item.height) = (model.width, model.height);
        item.sceneObject.SetActive(true);
        RenderItem(item, model.data, dataIdx, isFresh: true);
    }

    void RenderItem(ScrollListItem item, object? data, int index, bool isFresh) =>
        Listeners.Call(
            onRenderItem,
            (item, data, index, isFresh),
            static (call, shown) => call(shown.item, shown.data, shown.index, shown.isFresh)
        );

    /// <summary>
    /// Removes and returns an inactive item, or returns null. It prefers an item that last displayed the same value at the same
    /// index.
    /// </summary>
    ScrollListItem? TakeRecycled(ScrollListItemModel model, int dataIdx, out bool isSame)
    {
        _recycledItems.RemoveAll(static item => !item.Exists());
        int place = _recycledItems.FindLastIndex(item => item.index == dataIdx && ScriptValues.AreEqual(item.data, model.data));
        isSame = place >= 0;
        if (_recycledItems.Count == 0)
            return null;
        ScrollListItem found = _recycledItems[Math.Max(place, 0)];
        _recycledItems.Remove(found);
        return found;
    }

    ScrollListItem MakeItem()
    {
        SceneObject made = Engine.Object.Instantiate(itemPrefab, content);
        made.SetActive(true);
        ScrollListItem item = made.AddComponent<ScrollListItem>();
        RectTransform place = item.rectTransform;
        place.anchorMin = place.anchorMax = place.pivot = new(0f, 1f);
        return item;
    }

    /// <summary>Returns all items below the content, last one first.</summary>
    List<ScrollListItem> ItemsOfContent()
    {
        List<ScrollListItem> items = [];
        for (int i = content.childCount - 1; i >= 0; i--)
            if (content.GetChild(i).sceneObject.GetComponent<ScrollListItem>() is { } item && item.Exists())
                items.Add(item);
        return items;
    }
}
