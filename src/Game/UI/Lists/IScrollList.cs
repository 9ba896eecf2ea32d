using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>Called before an item is reused for another value.</summary>
public delegate void ItemBeforeReuseDelegate(ScrollListItem item);

/// <summary>Called after an item was created, before it is filled.</summary>
public delegate void InitRenderDelegate(ScrollListItem item, int index);

/// <summary>
/// Called when an item must display a value. If <c>isFresh</c> is false, the item still displays this value from the last time.
/// </summary>
public delegate void RenderItemDelegate(ScrollListItem item, object? data, int index, bool isFresh);

/// <summary>A list of any length in a scroll view.</summary>
public interface IScrollList
{
    void RemoveAt(int index);
    void Clear();
    ScrollView scrollRect { get; }
    int ItemCount { get; }
    float ContentWidth { get; }
    float ContentHeight { get; }
    bool CheckItemShowing(int index);
    void ScrollToItem(int index);
    void ScrollToPosition(Vector2 position);
    event RenderItemDelegate? onRenderItem;
    event Action? onRebuildContent;
    event Action? onRefresh;
    event ItemBeforeReuseDelegate? onItemBeforeReuse;
    Vector2 GetDistanceToEnd();
    void AddRange<T>(IEnumerable<T> collection);
    void Add(object? data);
    void Insert(int index, object? data);
    bool Remove(object? data);
    T[] GetDatasCopy<T>();
}
