using Engine;
using Engine.Events;
using Engine.UI;

namespace VoskEngine;

// The update of the list in each frame, and its items.
public abstract partial class BaseScrollList
{
    readonly ScrollListAdapter adapter;

    /// <summary>The inactive items that can be reused, oldest first.</summary>
    readonly List<ScrollListItem> recycledItems = [];
    readonly List<ScrollListItem> unusedItems = [];

    /// <summary>During a refresh: the items of the previous refresh that were not reused yet.</summary>
    Dictionary<ScrollListItemModel, ScrollListItem> previousItems = [];
    Vector2 lastContentPosition;

    /// <summary>
    /// The value of <see cref="reorderCount"/> for which the indices of the items are valid; -1 during a refresh.
    /// </summary>
    int validReorderCount;

    /// <summary>Gets the visible entries and their items.</summary>
    public Dictionary<ScrollListItemModel, ScrollListItem> _showingItems { get; private set; } = [];

    /// <summary>Sets the size of the content to the size that all entries need.</summary>
    public abstract void ResizeContent(UpdateData updateConfig);

    /// <summary>Assigns an item to each visible entry and positions it.</summary>
    public abstract void Refresh(UpdateData updateConfig, out int lastStartIndex);

    /// <summary>
    /// Stores the size that a script has set for an item, and returns whether the other items must move. A grid restores the
    /// size of the item instead.
    /// </summary>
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
        Vector2 previousViewport = viewportSize;
        UpdateViewportSize();
        // The viewport has no size before the first layout of the screen.
        if (viewportSize.Equals(Vector2.zero))
            return;
        // Refresh if the content was moved, by a player or by a script.
        _updateData.isRefresh |= !content.anchoredPosition.Equals(lastContentPosition);
        for (
            int iteration = 0;
            iteration < ItemPlacer.MaxIterations && (_updateData.isRefresh || _updateData.isResizeContent);
            iteration++
        )
        {
            UpdateData update = _updateData;
            _updateData.Reset();
            if (update.isResizeContent)
            {
                update.tempLastContentRect = content.rect;
                ResizeContent(update);
                Vector2 scrollRange = content.rect.size - viewportSize,
                    previousScrollRange = update.tempLastContentRect.size - previousViewport;
                bool isShorter = scrollRange.x < previousScrollRange.x || scrollRange.y < previousScrollRange.y;
                if (isShorter && update.keepPaddingType != EKeepPaddingType.END)
                    scrollRect.KeepInside();
                Listeners.Call(onRebuildContent);
            }
            if (update.isRefresh)
            {
                int startCount = reorderCount;
                validReorderCount = -1;
                Refresh(update, out int firstIndex);
                lastStartIndex = firstIndex;
                validReorderCount = startCount;
                lastContentPosition = content.anchoredPosition;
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
        var growth = Vector2.Scale(size - viewportSize, stretch);
        viewportSize = size;
        MarkDirty(isResizeContent: true, EKeepPaddingType.NONE);
        if (!growth.Equals(Vector2.zero))
            Stretch(growth);
    }

    /// <summary>Changes the size of all entries, including those that are not visible.</summary>
    void Stretch(Vector2 growth)
    {
        itemDefaultfSize += growth;
        foreach (ScrollListItemModel model in _itemModels)
            model.Stretch(growth);
        foreach (ScrollListItem item in _showingItems.Values)
            if (item.Exists())
                (item.width, item.height) = (item.width + growth.x, item.height + growth.y);
    }

    /// <summary>
    /// Stores the sizes that scripts have set for items. This must happen before an item is recycled or assigned to another
    /// entry.
    /// </summary>
    void CheckItemSizes()
    {
        if (validReorderCount != reorderCount)
            return;
        bool hasChanged = false;
        foreach (ScrollListItem item in _showingItems.Values)
            hasChanged |= item.Exists() && AdjustmentItemSize(item);
        if (hasChanged)
            MarkDirty(isResizeContent: true, EKeepPaddingType.NONE);
    }

    /// <summary>Starts a refresh: the current items become the previous ones.</summary>
    private protected void StartRefresh() => (previousItems, _showingItems) = (_showingItems, previousItems);

    /// <summary>
    /// Displays an entry at a position. Uses its previous item, a recycled item or a new one, in this order. Returns false if a
    /// callback has changed the order of the entries, so that the refresh must start again.
    /// </summary>
    private protected bool CreateItem(int dataIdx, Vector2 position, out ScrollListItem item)
    {
        ScrollListItemModel model = _itemModels[dataIdx];
        int startCount = reorderCount;
        if (previousItems.Remove(model, out item!) && item.Exists())
        {
            PlaceItem(model, item, position);
            if (item.index != dataIdx)
                FillItem(item, model, dataIdx);
        }
        else if (TakeRecycledItem(model, dataIdx, out bool isSame) is { } recycledItem)
        {
            item = recycledItem;
            if (isSame)
                ApplyItemSize(item, model);
            PlaceItem(model, item, position);
            if (isSame)
            {
                item.sceneObject.SetActive(true);
                RenderItem(item, model.data, dataIdx, isFresh: false);
            }
            else
            {
                ItemPlacer.DeactivateItem(item.sceneObject);
                Listeners.Call(onItemBeforeReuse, item, static (call, item) => call(item));
                FillItem(item, model, dataIdx);
            }
        }
        else
        {
            item = InstantiateItem();
            PlaceItem(model, item, position);
            Listeners.Call(onInitRender, (item, dataIdx), static (call, arguments) => call(arguments.item, arguments.dataIdx));
            FillItem(item, model, dataIdx);
        }
        return startCount == reorderCount && content.Exists();
    }

    /// <summary>Recycles or destroys the items of entries that are no longer visible.</summary>
    private protected void RecycleUselessItems()
    {
        unusedItems.AddRange(previousItems.Values);
        previousItems.Clear();
        for (int i = 0; i < unusedItems.Count; i++)
        {
            ScrollListItem item = unusedItems[i];
            // A callback of a deactivated item may clear the entire list, which recycles the remaining items.
            if (!item.Exists() || recycledItems.Contains(item))
                continue;
            if (recycledItems.Count < recycleCountLimit)
            {
                item.sceneObject.SetActive(false);
                ReattachItem(item);
                recycledItems.Add(item);
            }
            else
                Engine.Object.Destroy(item.sceneObject);
        }
        unusedItems.Clear();
    }

    /// <summary>
    /// Makes an item a child of the content again. Scripts may have moved it out of the list, for example while it was dragged.
    /// </summary>
    void ReattachItem(ScrollListItem item)
    {
        if (item.Exists())
            item.transform.SetParent(content);
    }

    /// <summary>Cancels the refresh. The next attempt checks the items that were not reused yet.</summary>
    private protected void CancelRefresh()
    {
        foreach (var (model, item) in previousItems)
            _showingItems.TryAdd(model, item);
        previousItems.Clear();
    }

    /// <summary>
    /// Sets a recycled item that displays the same value as before to the size of its entry. If the entry has the default size,
    /// the item keeps the size that a script has given it: the script may have removed the value and added it again, and will
    /// not resize the item a second time.
    /// </summary>
    static void ApplyItemSize(ScrollListItem item, ScrollListItemModel model)
    {
        ScrollListItemModel previousModel = item.model!;
        item.width = model.width + (model.width == model.defaultSize.x ? previousModel.width - previousModel.defaultSize.x : 0f);
        item.height =
            model.height + (model.height == model.defaultSize.y ? previousModel.height - previousModel.defaultSize.y : 0f);
    }

    void PlaceItem(ScrollListItemModel model, ScrollListItem item, Vector2 position)
    {
        _showingItems[model] = item;
        item.model = model;
        item.rectTransform.anchoredPosition = position;
    }

    void FillItem(ScrollListItem item, ScrollListItemModel model, int dataIdx)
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
            static (call, arguments) => call(arguments.item, arguments.data, arguments.index, arguments.isFresh)
        );

    /// <summary>
    /// Removes and returns an inactive item, or returns null. It prefers an item that last displayed the same value at the same
    /// index.
    /// </summary>
    ScrollListItem? TakeRecycledItem(ScrollListItemModel model, int dataIdx, out bool isSame)
    {
        recycledItems.RemoveAll(static item => !item.Exists());
        int index = recycledItems.FindLastIndex(item =>
            item.index == dataIdx && ScriptValueComparer.AreEqual(item.data, model.data)
        );
        isSame = index >= 0;
        if (recycledItems.Count == 0)
            return null;
        ScrollListItem recycledItem = recycledItems[Math.Max(index, 0)];
        recycledItems.Remove(recycledItem);
        return recycledItem;
    }

    ScrollListItem InstantiateItem()
    {
        SceneObject instance = Engine.Object.Instantiate(itemPrefab, content);
        instance.SetActive(true);
        ScrollListItem item = instance.AddComponent<ScrollListItem>();
        RectTransform rectTransform = item.rectTransform;
        rectTransform.anchorMin = rectTransform.anchorMax = rectTransform.pivot = new(0f, 1f);
        return item;
    }

    /// <summary>Returns all items below the content in reverse order.</summary>
    List<ScrollListItem> GetContentItems()
    {
        List<ScrollListItem> items = [];
        for (int i = content.childCount - 1; i >= 0; i--)
            if (content.GetChild(i).sceneObject.GetComponent<ScrollListItem>() is { } item && item.Exists())
                items.Add(item);
        return items;
    }
}
