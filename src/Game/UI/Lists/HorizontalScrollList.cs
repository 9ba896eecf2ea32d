/*
 * Arranges items of varying width in one row, adding the paddings and gap to the lengths that the
 * base class tracks. The component creates the list on demand and passes it its own layout object,
 * so both see changed fields. Each method first lets HotFix replace it, and its own body runs only
 * if that returns false.
 */
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

/// <summary>The padding and the gap between the items of a <see cref="HorizontalScrollList"/>.</summary>
[ScriptApi]
[Stored]
public sealed class HorizontalLayoutSettings
{
    public float paddingLeft;
    public float paddingRight;
    public float gap;
}

/// <summary>A list with a single row that scrolls horizontally.</summary>
[ScriptApi]
public sealed class HorizontalScrollList(ScrollView scrollRect, SceneObject itemPrefab, HorizontalLayoutSettings? layoutSettings)
    : LineScrollList(scrollRect, itemPrefab, isHorizontal: true)
{
    public HorizontalLayoutSettings layout = layoutSettings ?? new();

    /// <summary>
    /// Stored item lengths exclude the gap, so a changed value applies to the next calculation
    /// without rebuilding them.
    /// </summary>
    private protected override (float Before, float Gap, float After) Spacing =>
        (layout.paddingLeft, layout.gap, layout.paddingRight);

    public override void ResizeContent(UpdateData updateConfig)
    {
        if (HotFix.Replaces(333, this, updateConfig))
            return;
        // Three items of width 100 with gap 10 and paddings 5 and 8 give 330 - 10 + 13 = 333.
        SetContentSize(ContentLength(), viewportSize.y);
    }

    public override bool AdjustmentItemSize(ScrollListItem item)
    {
        if (HotFix.Replaces(334, out bool result, this, item))
            return result;
        return base.AdjustmentItemSize(item);
    }

    public override void ScrollToItem(int index)
    {
        if (HotFix.Replaces(335, this, index))
            return;
        ScrollToPosition(GetItemPosition(index));
        // Must come after scrolling, which clears the target and determines the position recorded
        // here.
        SetScrollTarget(index);
    }

    public void ScrollToPosition(float position)
    {
        if (HotFix.Replaces(336, this, position))
            return;
        ScrollToPosition(new Vector2(position, 0f));
    }
}

/// <summary>Creates a <see cref="HorizontalScrollList"/> for the scroll view on the same object.</summary>
[ScriptApi]
public sealed class HorizontalScrollListComp : Component
{
    public SceneObject? itemPrefab;
    public HorizontalLayoutSettings layout = new();
    HorizontalScrollList? list;

    public HorizontalScrollList GetList()
    {
        if (HotFix.Replaces(385, out HorizontalScrollList result, this))
            return result;
        // A destroyed list is replaced, so callers should not keep the old reference.
        if (list is null or { IsDestroyed: true })
            list = new(GetComponent<ScrollView>()!, itemPrefab!, layout);
        return list;
    }
}
