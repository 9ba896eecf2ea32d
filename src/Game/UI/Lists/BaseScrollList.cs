using Engine;
using Engine.UI;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Shows any number of values in a scroll view, with no more objects than are seen at once: copies of a template, which scripts fill in
/// <see cref="onRenderItem"/>. What changes is shown in the same frame, also what callbacks change.
/// </summary>
[ScriptApi]
public abstract partial class BaseScrollList : IScrollList
{
    /// <summary>The most items out of sight that are kept for later.</summary>
    public int recycleCountLimit = 10;

    /// <summary>Free for scripts.</summary>
    public SceneObject? gameObject;

    /// <inheritdoc cref="gameObject"/>
    public Vector2 scrollPos;

    private protected readonly List<ScrollListItemModel> _itemModels = [];
    private protected UpdateData _updateData;

    /// <summary>Grows when entries that are there get other places.</summary>
    private protected int reorderings;

    /// <summary>How much larger an item becomes when the view grows by a unit.</summary>
    private protected Vector2 stretch;

    private protected BaseScrollList(ScrollView scrollRect, SceneObject itemPrefab)
    {
        this.scrollRect = scrollRect;
        content = scrollRect.content ?? throw new ArgumentException("the scroll view has no content", nameof(scrollRect));
        this.itemPrefab = itemPrefab;
        itemDefaultfSize = itemPrefab.transform is RectTransform template ? template.rect.size : Vector2.zero;
        // Places in the list are measured from its upper left corner.
        content.anchorMin = content.anchorMax = content.pivot = new(0f, 1f);
        content.anchoredPosition = Vector2.zero;

        itemPrefab.SetActive(false);
        scrollPos = new(0f, 1f);
        // What an earlier list has left there belongs to nobody.
        foreach (ScrollListItem item in ItemsOfContent())
            Engine.Object.Destroy(item.sceneObject);
        _proxy = scrollRect.GetOrAddComponent<ScrollListAdapter>();
        _proxy.onUpdate += Update;
        _proxy.onEnd += DropListeners;
        scrollRect.onValueChanged.AddListener(OnScroll);
    }

    public event InitRenderDelegate? onInitRender;
    public event ItemBeforeReuseDelegate? onItemBeforeReuse;
    public event RenderItemDelegate? onRenderItem;
    public event Action? onRebuildContent;
    public event Action? onRefresh;

    public ScrollView scrollRect { get; }
    public RectTransform content { get; }

    /// <summary>What the items are copies of.</summary>
    public SceneObject itemPrefab { get; }

    /// <summary>The size of an item as long as nobody has given it another one: that of the template, unless a script sets it.</summary>
    public Vector2 itemDefaultfSize { get; set; }
    public Vector2 viewportSize { get; private set; }

    /// <summary>Where in the content the part that is seen begins.</summary>
    public float contentRenderStartPos { get; private protected set; }

    /// <summary>The first entry that has an item.</summary>
    public int lastStartIndex { get; private set; }
    public int ItemCount => _itemModels.Count;
    public float ContentWidth => content.rect.width;
    public float ContentHeight => content.rect.height;

    /// <summary>The list has been given up: another one can be made for its scroll view.</summary>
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
        NoteReordering(index);
    }

    /// <summary>Removes the first entry with a value that equals this one, as scripts understand it.</summary>
    public virtual bool Remove(object? data)
    {
        int index = _itemModels.FindIndex(model => ScriptValues.AreEqual(model.data, data));
        if (index >= 0)
            RemoveAt(index);
        return index >= 0;
    }

    public virtual void RemoveAt(int index)
    {
        CheckItemSizes();
        _itemModels.RemoveAt(index);
        NoteReordering(index);
    }

    /// <summary>Removes all entries. Their items are kept, all of them, for those that come next.</summary>
    public virtual void Clear()
    {
        CheckItemSizes();
        foreach (ScrollListItem item in _showingItems.Values)
            TakeBack(item);
        _updateData = default;
        _itemModels.Clear();
        _recycledItems.Clear();
        _showingItems.Clear();
        formerItems.Clear();
        reorderings++;
        foreach (ScrollListItem item in ItemsOfContent())
        {
            item.sceneObject.SetActive(false);
            _recycledItems.Add(item);
        }
        MarkDirty(isResizeContent: true, EKeepPaddingType.NONE);
    }

    /// <summary>Scrolls to an entry, or to the first or last one if there is none with this number.</summary>
    public abstract void ScrollToItem(int index);

    /// <summary>Scrolls to a place in the content: so far to the right of its upper left corner, and so far below it.</summary>
    public virtual void ScrollToPosition(Vector2 position)
    {
        UpdateContentSize();
        Vector2 most = new Vector2(ContentWidth, ContentHeight) - viewportSize;
        scrollRect.StopMovement();
        content.anchoredPosition = new(
            -MathF.Max(MathF.Min(position.x, most.x), 0f),
            MathF.Max(MathF.Min(position.y, most.y), 0f)
        );
        // Who wants to see this does not want to go on seeing what was there.
        _updateData.keepPaddingType = EKeepPaddingType.NONE;
        MarkDirty(isResizeContent: false, EKeepPaddingType.NONE);
    }

    /// <summary>How far it is to the right and the lower end of the content.</summary>
    public Vector2 GetDistanceToEnd()
    {
        Vector2 place = content.anchoredPosition;
        return new(
            MathF.Max(ContentWidth - viewportSize.x + MathF.Min(place.x, 0f), 0f),
            MathF.Max(ContentHeight - viewportSize.y - MathF.Max(place.y, 0f), 0f)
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

    /// <summary>The entry whose item an element lies over, or -1.</summary>
    public int CheckOthersIndex(RectTransform pos)
    {
        foreach (ScrollListItem item in _showingItems.Values)
            if (item.Exists() && item.rectTransform.WorldRect().Overlaps(pos.WorldRect()))
                return item.index;
        return -1;
    }

    /// <summary>Lets go of the scroll view. The items stay as they are.</summary>
    public void Destroy()
    {
        IsDestroyed = true;
        scrollRect.onValueChanged.RemoveListener(OnScroll);
        _proxy.onUpdate -= Update;
        _proxy.onEnd -= DropListeners;
        DropListeners();
    }

    /// <summary>A script that keeps the list, and that its listeners or values lead back to, could otherwise never be freed.</summary>
    void DropListeners()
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

    void NoteReordering(int index)
    {
        reorderings++;
        MarkDirty(isResizeContent: true, lastStartIndex >= index ? EKeepPaddingType.END : EKeepPaddingType.NONE);
    }

    void OnScroll(Vector2 position) => _updateData.isRefresh = true;
}
