using Engine;
using Engine.UI;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// The base class for lists that display any number of values in a scroll view. Only visible entries have an item, which is a
/// copy of a template. Scripts fill the items in <see cref="onRenderItem"/>. Changes are displayed in the same frame, including
/// those that callbacks make.
/// </summary>
[ScriptApi]
public abstract partial class BaseScrollList : IScrollList
{
    /// <summary>
    /// The maximum number of inactive items that are kept for reuse. <see cref="Clear"/> ignores the limit and keeps all items.
    /// </summary>
    public int recycleCountLimit = 10;

    /// <summary>Not used by the list. Scripts can store a value here.</summary>
    public SceneObject? gameObject;

    /// <inheritdoc cref="gameObject"/>
    public Vector2 scrollPos;

    private protected readonly List<ScrollListItemModel> _itemModels = [];
    private protected UpdateData _updateData;

    /// <summary>The number of times that existing entries have changed their indices.</summary>
    private protected int reorderCount;

    /// <summary>The ratio of an item's growth to the growth of the viewport, for each axis.</summary>
    private protected Vector2 stretch;

    private protected BaseScrollList(ScrollView scrollRect, SceneObject itemPrefab)
    {
        this.scrollRect = scrollRect;
        content =
            scrollRect.content
            ?? throw new ArgumentException($"The scroll view {scrollRect.name} has no content.", nameof(scrollRect));
        this.itemPrefab = itemPrefab;
        itemDefaultfSize = itemPrefab.transform is RectTransform template ? template.rect.size : Vector2.zero;
        // Positions in the list are relative to the upper left corner.
        content.anchorMin = content.anchorMax = content.pivot = new(0f, 1f);
        content.anchoredPosition = Vector2.zero;

        itemPrefab.SetActive(false);
        scrollPos = new(0f, 1f);
        // Destroy the items of an earlier list.
        foreach (ScrollListItem item in GetContentItems())
            Engine.Object.Destroy(item.sceneObject);
        adapter = scrollRect.GetOrAddComponent<ScrollListAdapter>();
        adapter.onUpdate += Update;
        adapter.onDestroyed += RemoveListeners;
        scrollRect.onValueChanged.AddListener(OnScroll);
    }

    public event InitRenderDelegate? onInitRender;
    public event ItemBeforeReuseDelegate? onItemBeforeReuse;
    public event RenderItemDelegate? onRenderItem;
    public event Action? onRebuildContent;
    public event Action? onRefresh;

    public ScrollView scrollRect { get; }
    public RectTransform content { get; }

    /// <summary>Gets the template that the items are copied from.</summary>
    public SceneObject itemPrefab { get; }

    /// <summary>
    /// Gets or sets the initial size of new entries. In a grid, all entries have this size. The default is the size of the
    /// template.
    /// </summary>
    public Vector2 itemDefaultfSize { get; set; }
    public Vector2 viewportSize { get; private set; }

    /// <summary>Gets the offset of the visible area in the content. Grids always return 0.</summary>
    public float contentRenderStartPos { get; private protected set; }

    /// <summary>Gets the index of the first entry that has an item. In a grid, cells are always counted row by row.</summary>
    public int lastStartIndex { get; private set; }
    public int ItemCount => _itemModels.Count;
    public float ContentWidth => content.rect.width;
    public float ContentHeight => content.rect.height;

    /// <summary>Gets whether <see cref="Destroy"/> was called. Another list can then be created for the scroll view.</summary>
    internal bool IsDestroyed { get; private set; }

    [NoVAzaviz]
    public virtual T[] GetDatasCopy<T>() => [.. _itemModels.Select(model => (T)model.data!)];

    [NoVAzaviz]
    public virtual void AddRange<T>(IEnumerable<T> collection)
    {
        foreach (T data in collection)
            Add(data);
    }

    public virtual void Add(object? data)
    {
        _itemModels.Add(new(data, itemDefaultfSize));
        MarkDirty(isResizeContent: true, EKeepPaddingType.NONE);
    }

    public virtual void Insert(int index, object? data)
    {
        CheckItemSizes();
        _itemModels.Insert(index, new(data, itemDefaultfSize));
        MarkReordered(index);
    }

    /// <summary>
    /// Removes the first entry whose value is equal to <paramref name="data"/>, as Python compares them. Returns whether an entry
    /// was removed.
    /// </summary>
    public virtual bool Remove(object? data)
    {
        int index = _itemModels.FindIndex(model => ScriptValueComparer.AreEqual(model.data, data));
        if (index >= 0)
            RemoveAt(index);
        return index >= 0;
    }

    public virtual void RemoveAt(int index)
    {
        CheckItemSizes();
        _itemModels.RemoveAt(index);
        MarkReordered(index);
    }

    /// <summary>Removes all entries. All items are kept for reuse.</summary>
    public virtual void Clear()
    {
        CheckItemSizes();
        foreach (ScrollListItem item in _showingItems.Values)
            ReattachItem(item);
        _updateData = default;
        _itemModels.Clear();
        recycledItems.Clear();
        _showingItems.Clear();
        previousItems.Clear();
        reorderCount++;
        foreach (ScrollListItem item in GetContentItems())
        {
            item.sceneObject.SetActive(false);
            recycledItems.Add(item);
        }
        MarkDirty(isResizeContent: true, EKeepPaddingType.NONE);
    }

    /// <summary>Scrolls to the entry with an index, which is limited to the existing entries.</summary>
    public abstract void ScrollToItem(int index);

    /// <summary>Scrolls to a position in the content, measured from its upper left corner to the right and down.</summary>
    public virtual void ScrollToPosition(Vector2 position)
    {
        UpdateContentSize();
        Vector2 max = new Vector2(ContentWidth, ContentHeight) - viewportSize;
        scrollRect.StopMovement();
        content.anchoredPosition = new(-MathF.Max(MathF.Min(position.x, max.x), 0f), MathF.Max(MathF.Min(position.y, max.y), 0f));
        // Do not keep the previously visible entries in view.
        _updateData.keepPaddingType = EKeepPaddingType.NONE;
        MarkDirty(isResizeContent: false, EKeepPaddingType.NONE);
    }

    /// <summary>Returns how far the list can still scroll to the right and down.</summary>
    public Vector2 GetDistanceToEnd()
    {
        Vector2 position = content.anchoredPosition;
        return new(
            MathF.Max(ContentWidth - viewportSize.x + MathF.Min(position.x, 0f), 0f),
            MathF.Max(ContentHeight - viewportSize.y - MathF.Max(position.y, 0f), 0f)
        );
    }

    public bool CheckItemShowing(int index) => GetShowingItem(index) is not null;

    public ScrollListItem? GetShowingItem(int index)
    {
        foreach (ScrollListItem item in _showingItems.Values)
            if (item.index == index && item.Exists())
                return item;
        return null;
    }

    /// <summary>Returns the index of an entry whose item overlaps an element, or -1.</summary>
    public int CheckOthersIndex(RectTransform pos)
    {
        foreach (ScrollListItem item in _showingItems.Values)
            if (item.Exists() && item.rectTransform.WorldRect().Overlaps(pos.WorldRect()))
                return item.index;
        return -1;
    }

    /// <summary>
    /// Disconnects the list from the scroll view, and removes its listeners and values. Its items are not destroyed.
    /// </summary>
    public void Destroy()
    {
        IsDestroyed = true;
        scrollRect.onValueChanged.RemoveListener(OnScroll);
        adapter.onUpdate -= Update;
        adapter.onDestroyed -= RemoveListeners;
        RemoveListeners();
    }

    /// <summary>
    /// Removes the listeners and the data of all entries, which may contain script objects that refer to the list. Such a cycle
    /// would never be freed.
    /// </summary>
    void RemoveListeners()
    {
        onInitRender = null;
        onItemBeforeReuse = null;
        onRenderItem = null;
        onRebuildContent = null;
        onRefresh = null;
        foreach (ScrollListItemModel model in _itemModels)
            model.data = null;
    }

    private protected void MarkDirty(bool isResizeContent, EKeepPaddingType keepPaddingType)
    {
        _updateData.isRefresh = true;
        _updateData.isResizeContent |= isResizeContent;
        if (keepPaddingType != EKeepPaddingType.NONE)
            _updateData.keepPaddingType = keepPaddingType;
    }

    void MarkReordered(int index)
    {
        reorderCount++;
        MarkDirty(isResizeContent: true, lastStartIndex >= index ? EKeepPaddingType.END : EKeepPaddingType.NONE);
    }

    void OnScroll(Vector2 position) => _updateData.isRefresh = true;
}
