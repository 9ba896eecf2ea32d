using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>The base class for lists with a single row or column, whose items can have different lengths.</summary>
public abstract class LineScrollList : BaseScrollList
{
    /// <summary>
    /// The maximum number of consecutive items for entries without a length. Such entries are invisible, but scripts may set a
    /// length when they fill the item.
    /// </summary>
    const int MaxZeroLengthItems = 100;

    readonly ItemLengths itemLengths = new();
    readonly Func<int, float> getLength;
    int lastReorderCount = -1;
    int lastItemCount;

    /// <summary>
    /// The entry that the list was scrolled to. The view follows it for some frames, while items around it still change their
    /// lengths.
    /// </summary>
    ScrollListItemModel? scrollTarget;

    /// <summary>The frame in which the view last followed the target, or null if it has not done so yet.</summary>
    int? scrollTargetFrame;

    /// <summary>
    /// The scroll position after the view last followed the target. If the position differs later, a player or a script has
    /// scrolled, and the target is discarded.
    /// </summary>
    float scrollTargetPosition;

    private protected LineScrollList(ScrollView scrollRect, SceneObject itemPrefab, bool isHorizontal)
        : base(scrollRect, itemPrefab)
    {
        IsHorizontal = isHorizontal;
        getLength = isHorizontal ? i => _itemModels[i].width : i => _itemModels[i].height;
        if (itemPrefab.transform is not RectTransform template)
            return;
        // The anchors of the template can stretch items to the width of a vertical list, or to the height of a horizontal one.
        Vector2 anchorRange = template.anchorMax - template.anchorMin;
        (stretch, itemDefaultfSize) = isHorizontal
            ? (new Vector2(0f, anchorRange.y), new Vector2(itemDefaultfSize.x, template.sizeDelta.y))
            : (new Vector2(anchorRange.x, 0f), new Vector2(template.sizeDelta.x, itemDefaultfSize.y));
        UpdateViewportSize();
    }

    private protected bool IsHorizontal { get; }

    /// <summary>Gets the padding before the first item, the gap between items, and the padding after the last item.</summary>
    private protected abstract (float Before, float Gap, float After) Spacing { get; }

    float ScrollPosition => IsHorizontal ? -content.anchoredPosition.x : content.anchoredPosition.y;
    float ViewLength => IsHorizontal ? viewportSize.x : viewportSize.y;

    private protected float ContentLength()
    {
        UpdateLengths();
        return (float)(itemLengths.GetLengthBefore(ItemCount, Spacing.Gap) - Spacing.Gap + Spacing.Before + Spacing.After);
    }

    private protected float GetItemPosition(int index)
    {
        UpdateLengths();
        return (float)(
            itemLengths.GetLengthBefore(Math.Clamp(index, 0, Math.Max(ItemCount - 1, 0)), Spacing.Gap) + Spacing.Before
        );
    }

    public override void Refresh(UpdateData updateConfig, out int lastStartIndex)
    {
        UpdateLengths();
        if (!FollowScrollTarget() && updateConfig.keepPaddingType == EKeepPaddingType.END)
            KeepInView(updateConfig.tempLastContentRect);
        var (padding, gap, _) = Spacing;
        contentRenderStartPos = Math.Clamp(ScrollPosition, 0f, GetMaxScrollPosition(content.rect));
        int i = lastStartIndex = itemLengths.FindIndex((double)contentRenderStartPos - padding, gap);
        double end = (double)contentRenderStartPos + ViewLength;
        double position = itemLengths.GetLengthBefore(i, gap) + padding;
        int zeroLengthCount = 0;
        StartRefresh();
        while (i < ItemCount && position < end)
        {
            if (!CreateItem(i, ToContentPosition(position), out ScrollListItem item))
            {
                CancelRefresh();
                return;
            }
            float length = (IsHorizontal ? item.width : item.height) + gap;
            position += length;
            i++;
            if (length > 0f)
                zeroLengthCount = 0;
            else if (++zeroLengthCount == MaxZeroLengthItems)
            {
                const double Epsilon = 0.001;
                double next = itemLengths.GetLengthBefore(i, gap);
                i = Math.Max(i, itemLengths.FindIndex(next + Epsilon, gap));
            }
        }
        RecycleUselessItems();
    }

    public override void ScrollToPosition(Vector2 position)
    {
        scrollTarget = null;
        base.ScrollToPosition(position);
    }

    /// <summary>Keeps the view at an entry that it was scrolled to, until the lengths of all items are known.</summary>
    private protected void SetScrollTarget(int index) =>
        (scrollTarget, scrollTargetFrame, scrollTargetPosition) = (
            _itemModels.ElementAtOrDefault(Math.Clamp(index, 0, Math.Max(ItemCount - 1, 0))),
            null,
            ScrollPosition
        );

    public override bool AdjustmentItemSize(ScrollListItem item)
    {
        ScrollListItemModel model = _itemModels[item.index];
        float storedLength = getLength(item.index),
            actualLength = IsHorizontal ? item.width : item.height;
        if (storedLength == actualLength)
            return false;
        if (IsHorizontal)
            model.width = actualLength;
        else
            model.height = actualLength;
        itemLengths.AdjustLength(item.index, (double)actualLength - storedLength);
        return true;
    }

    void UpdateLengths()
    {
        if (lastReorderCount == reorderCount && lastItemCount == ItemCount)
            return;
        (lastReorderCount, lastItemCount) = (reorderCount, ItemCount);
        itemLengths.SetLengths(ItemCount, getLength);
    }

    float GetMaxScrollPosition(Rect contentRect) =>
        Math.Max((IsHorizontal ? contentRect.width : contentRect.height) - ViewLength, 0f);

    Vector2 ToContentPosition(double position) => IsHorizontal ? new((float)position, 0f) : new(0f, -(float)position);

    /// <summary>Scrolls to the target again. Returns false if there is no target or it was discarded.</summary>
    bool FollowScrollTarget()
    {
        int index = scrollTarget is null ? -1 : _itemModels.IndexOf(scrollTarget);
        // The content may have become shorter, so that the view is moving back into it.
        float maxPosition = GetMaxScrollPosition(content.rect);
        bool isMoved = ScrollPosition > scrollTargetPosition || ScrollPosition < Math.Min(scrollTargetPosition, maxPosition);
        if (index < 0 || isMoved || scrollRect.isDragged || Time.frameCount > scrollTargetFrame + 1)
        {
            scrollTarget = null;
            return false;
        }
        scrollTargetFrame = Time.frameCount;
        float distance = Math.Clamp(GetItemPosition(index), 0f, maxPosition) - ScrollPosition;
        scrollRect.Shift(IsHorizontal ? new(-distance, 0f) : new(0f, distance));
        scrollTargetPosition = ScrollPosition;
        return true;
    }

    /// <summary>
    /// Moves the view by the same distance as the visible items after entries were added or removed before them.
    /// </summary>
    void KeepInView(Rect previousContent)
    {
        ScrollListItem? first = null;
        int index = 0;
        foreach (var (model, item) in _showingItems)
            if (
                item.Exists()
                && (first is null || item.index < first.index)
                && _itemModels.IndexOf(model) is var modelIndex and >= 0
            )
                (first, index) = (item, modelIndex);
        if (first is null)
        {
            scrollRect.KeepInside();
            return;
        }
        Vector2 position = first.rectTransform.anchoredPosition;
        float from = Math.Clamp(ScrollPosition, 0f, GetMaxScrollPosition(previousContent));
        float to = Math.Clamp(
            from + GetItemPosition(index) - (IsHorizontal ? position.x : -position.y),
            0f,
            GetMaxScrollPosition(content.rect)
        );
        scrollRect.Shift(IsHorizontal ? new(from - to, 0f) : new(0f, to - from));
    }
}
