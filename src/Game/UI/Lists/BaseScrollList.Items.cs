using Engine;
using Engine.Events;
using Engine.UI;

namespace VoskEngine;

// The turn of the list in each frame, and its items.
public abstract partial class BaseScrollList
{
    readonly ScrollListAdapter _proxy;

    /// <summary>Out of sight, the oldest one first.</summary>
    readonly List<ScrollListItem> _recycledItems = [];
    readonly List<ScrollListItem> useless = [];

    /// <summary>While the items are found anew: those of before that nobody has asked for yet.</summary>
    Dictionary<ScrollListItemModel, ScrollListItem> formerItems = [];
    Vector2 formerPlace;

    /// <summary>The number of <see cref="reorderings"/> for which the items know their entries; -1 while they are found anew.</summary>
    int shownOrder;

    /// <summary>The entries that are seen, with their items.</summary>
    public Dictionary<ScrollListItemModel, ScrollListItem> _showingItems { get; private set; } = [];

    /// <summary>Gives the content the size that all entries need.</summary>
    public abstract void ResizeContent(UpdateData updateConfig);

    /// <summary>Gives every entry that is seen an item in its place.</summary>
    public abstract void Refresh(UpdateData updateConfig, out int lastStartIndex);

    /// <summary>Takes notice of the size that somebody has given an item; true if others have to make room.</summary>
    public abstract bool AdjustmentItemSize(ScrollListItem item);

    private protected void SetContentSize(float x, float y)
    {
        content.SetSizeWithCurrentAnchors(Axis.Horizontal, x);
        content.SetSizeWithCurrentAnchors(Axis.Vertical, y);
    }

    /// <summary>Brings the content's size up to date when somebody needs it before the list has its turn.</summary>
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
        // Before the screen is laid out there is nothing to go by.
        if (viewportSize.Equals(Vector2.zero))
            return;
        // Whoever has moved the content.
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

    /// <summary>All entries, seen or not, become so much larger.</summary>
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
    /// Takes notice of the sizes that scripts have given to items, before an item is put away or gets another entry.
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

    /// <summary>Begins to find the items anew.</summary>
    private protected void BeginItems() => (formerItems, _showingItems) = (_showingItems, formerItems);

    /// <summary>
    /// Shows an entry at a place: in the item that it has, or one that is out of sight, or else a new one. Returns false when a callback
    /// has changed the order of the entries, so that the others have to be looked for anew.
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

    /// <summary>Puts away what is not seen any more.</summary>
    private protected void RecycleUselessItems()
    {
        useless.AddRange(formerItems.Values);
        formerItems.Clear();
        for (int i = 0; i < useless.Count; i++)
        {
            ScrollListItem item = useless[i];
            // Who hears that an item goes may empty the whole list, which puts the others away.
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

    /// <summary>Scripts may have carried an item out of the list with a drag.</summary>
    void TakeBack(ScrollListItem item)
    {
        if (item.Exists())
            item.transform.SetParent(content);
    }

    /// <summary>Leaves off in the middle: the items of before are looked at again in the next round.</summary>
    private protected void KeepFormerItems()
    {
        foreach (var (model, item) in formerItems)
            _showingItems.TryAdd(model, item);
        formerItems.Clear();
    }

    /// <summary>
    /// An entry may have got another size since, in another item. But one that a script has just added again still lacks what the script had
    /// given to the size of the item, and it will not do so again.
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
        // The callback before this one may have taken the item away.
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

    /// <summary>An item that is out of sight, at best one that last showed the same at the same index.</summary>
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

    /// <summary>The last one first.</summary>
    List<ScrollListItem> ItemsOfContent()
    {
        List<ScrollListItem> items = [];
        for (int i = content.childCount - 1; i >= 0; i--)
            if (content.GetChild(i).sceneObject.GetComponent<ScrollListItem>() is { } item && item.Exists())
                items.Add(item);
        return items;
    }
}
