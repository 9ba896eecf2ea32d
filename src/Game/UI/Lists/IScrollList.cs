using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>An item is about to show another value.</summary>
public delegate void ItemBeforeReuseDelegate(ScrollListItem item);

/// <summary>An item has been made and shows nothing yet.</summary>
public delegate void InitRenderDelegate(ScrollListItem item, int index);

/// <summary>An item comes into sight. If it is not fresh, it looks as it did when it last showed this value.</summary>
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
