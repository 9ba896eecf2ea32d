/*
 * Builds a one-column list on top of LineScrollList, supplying the vertical spacing, the content
 * size and scrolling by a single coordinate. VerticalScrollListComp creates the list on the first
 * GetList call and hands out that instance until it is destroyed. Component and list share one
 * settings object. Most methods first ask HotFix.Replaces and skip their own body when it returns
 * true.
 */
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

/// <summary>The padding and the gap between the items of a <see cref="VerticalScrollList"/>.</summary>
[ScriptApi]
[Stored]
public sealed class VerticalLayoutSettings
{
    public float paddingTop;
    public float paddingBottom;
    public float gap;
}

/// <summary>A list with a single column that scrolls vertically.</summary>
[ScriptApi]
public sealed class VerticalScrollList(ScrollView scrollRect, SceneObject itemPrefab, VerticalLayoutSettings? layoutSettings)
    : LineScrollList(scrollRect, itemPrefab, isHorizontal: false)
{
    public VerticalLayoutSettings layout = layoutSettings ?? new();

    /// <summary>
    /// Read from the settings at each access, so a changed field counts from the next read without
    /// rebuilding the list.
    /// </summary>
    private protected override (float Before, float Gap, float After) Spacing =>
        (layout.paddingTop, layout.gap, layout.paddingBottom);

    public override void ResizeContent(UpdateData updateConfig)
    {
        if (HotFix.Replaces(416, this, updateConfig))
            return;
        SetContentSize(viewportSize.x, ContentLength());
    }

    public override bool AdjustmentItemSize(ScrollListItem item)
    {
        if (HotFix.Replaces(417, out bool result, this, item))
            return result;
        return base.AdjustmentItemSize(item);
    }

    public override void ScrollToItem(int index)
    {
        if (HotFix.Replaces(418, this, index))
            return;
        // Picks the float overload below, so a replacement of that method also affects scrolling
        // to an item.
        ScrollToPosition(GetItemPosition(index));
        SetScrollTarget(index);
    }

    public void ScrollToPosition(float position)
    {
        if (HotFix.Replaces(419, this, position))
            return;
        // A position of 120 becomes (0, 120).
        ScrollToPosition(new Vector2(0f, position));
    }
}

/// <summary>Creates a <see cref="VerticalScrollList"/> for the scroll view on the same object.</summary>
[ScriptApi]
public sealed class VerticalScrollListComp : Component
{
    public SceneObject? itemPrefab;
    public VerticalLayoutSettings layout = new();
    VerticalScrollList? list;

    public VerticalScrollList GetList()
    {
        if (HotFix.Replaces(415, out VerticalScrollList result, this))
            return result;
        // A later change of itemPrefab, or another object assigned to layout, reaches only the
        // next list created here.
        if (list is null or { IsDestroyed: true })
            list = new(GetComponent<ScrollView>()!, itemPrefab!, layout);
        return list;
    }
}
