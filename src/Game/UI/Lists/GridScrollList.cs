/*
 * Shows a scrollable grid by creating items just for the cells that overlap the viewport.
 * ResizeContent sets the cell sizes and the column and row counts, which Refresh and ScrollToItem
 * depend on. Refresh converts the scroll position into a first and a last cell, and ShowCells
 * creates the items between them. GridScrollListComp builds the list on first request and shares
 * its layout object with it.
 */
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

/// <summary>A list that displays its entries in a grid of equal cells. It can scroll horizontally and vertically.</summary>
[ScriptApi]
public sealed class GridScrollList(ScrollView scrollRect, SceneObject itemPrefab, GridLayoutSettings? layoutSettings)
    : BaseScrollList(scrollRect, itemPrefab)
{
    /// <summary>
    /// Held by reference, so with FLEXIBLE the computed constraintCount is also written to the
    /// caller's object.
    /// </summary>
    public GridLayoutSettings layout = layoutSettings ?? new();

    /// <summary>The distance from one cell to the next.</summary>
    float cellWidth = 1f;

    /// <inheritdoc cref="cellWidth"/>
    float cellHeight = 1f;

    public int rowCount { get; private set; }
    public int colCount { get; private set; }

    bool FillsColumns => layout.constraint == EGridConstraint.FIXED_ROW_COUNT;

    public override void ResizeContent(UpdateData updateConfig)
    {
        if (HotFix.Replaces(330, this, updateConfig))
            return;
        // Cells without a size would all be visible at the same time.
        cellWidth = MathF.Max(itemDefaultfSize.x + layout.gapX, 1f);
        cellHeight = MathF.Max(itemDefaultfSize.y + layout.gapY, 1f);
        float width = 0f;
        if (layout.constraint == EGridConstraint.FLEXIBLE)
        {
            // The last column needs no gap after it, so one gapX is added before dividing. With a
            // width of 320, items of 100 and a gap of 10, 330 / 110 gives 3 columns; 320 / 110
            // would give 2.
            width = viewportSize.x - layout.paddingLeft - layout.paddingRight;
            layout.constraintCount = Math.Max((int)((width + layout.gapX) / cellWidth), 1);
        }
        // Here a line is a column, or a row with FIXED_ROW_COUNT, the reverse of a line in
        // ScrollToItem and ShowCells.
        int lineCount = Math.Max(layout.constraintCount, 1);
        if (layout.constraint != EGridConstraint.FLEXIBLE)
            lineCount = Math.Min(lineCount, ItemCount);
        // Rounds up: 7 entries in 3 lines give 6 / 3 + 1 = 3. The check for 0 also prevents a
        // division by zero, because lineCount is 0 for an empty list with a fixed constraint.
        int lineLength = ItemCount == 0 ? 0 : (ItemCount - 1) / lineCount + 1;
        (colCount, rowCount) = FillsColumns ? (lineLength, lineCount) : (lineCount, lineLength);
        if (layout.constraint != EGridConstraint.FLEXIBLE)
            width = colCount * cellWidth - layout.gapX;
        float height = rowCount * cellHeight - layout.gapY;
        // An empty grid has a height of -gapY, hence the limit to 0.
        SetContentSize(
            layout.paddingLeft + MathF.Max(width, 0f) + layout.paddingRight,
            layout.paddingTop + MathF.Max(height, 0f) + layout.paddingBottom
        );
    }

    public override void Refresh(UpdateData updateConfig, out int lastStartIndex)
    {
        // Scrolling right makes x negative and scrolling down makes y positive.
        Vector2 position = content.anchoredPosition;
        // The first cell starts after the padding.
        float left = MathF.Max(-position.x, 0f) - layout.paddingLeft,
            top = MathF.Max(position.y, 0f) - layout.paddingTop;
        // GridPos limits only the upper end, so the start is kept from going negative here.
        GridPos start = GetCell(MathF.Max(left, 0f), MathF.Max(top, 0f)),
            end = GetCell(left + viewportSize.x, top + viewportSize.y);
        lastStartIndex = Math.Max(start.y * colCount + start.x, 0);
        StartRefresh();
        // An empty grid skips ShowCells and goes straight to recycling.
        if (colCount > 0 && rowCount > 0 && !ShowCells(start, end))
            CancelRefresh();
        else
            RecycleUselessItems();
    }

    public override bool AdjustmentItemSize(ScrollListItem item)
    {
        if (HotFix.Replaces(329, out bool result, this, item))
            return result;
        (item.width, item.height) = (itemDefaultfSize.x, itemDefaultfSize.y);
        return false;
    }

    public override void ScrollToItem(int index)
    {
        if (HotFix.Replaces(331, this, index))
            return;
        UpdateContentSize();
        int lineLength = Math.Max(FillsColumns ? rowCount : colCount, 1);
        var (lineIndex, indexInLine) = Math.DivRem(Math.Clamp(index, 0, Math.Max(ItemCount - 1, 0)), lineLength);
        var (x, y) = FillsColumns ? (lineIndex, indexInLine) : (indexInLine, lineIndex);
        ScrollToPosition(x * cellWidth + layout.paddingLeft, y * cellHeight + layout.paddingTop);
    }

    public void ScrollToPosition(float x, float y)
    {
        if (HotFix.Replaces(332, this, x, y))
            return;
        ScrollToPosition(new Vector2(x, y));
    }

    GridPos GetCell(float x, float y) =>
        new((int)(x / cellWidth), (int)(y / cellHeight), colCount, rowCount, cellWidth, cellHeight);

    /// <summary>
    /// Displays the cells between two corners. Returns false if a callback has changed the order of the entries.
    /// </summary>
    bool ShowCells(GridPos start, GridPos end)
    {
        int lines = FillsColumns ? end.x - start.x : end.y - start.y,
            length = FillsColumns ? end.y - start.y : end.x - start.x;
        for (int line = 0; line <= lines; line++)
        for (int indexInLine = 0; indexInLine <= length; indexInLine++)
        {
            var (x, y) = FillsColumns ? (line, indexInLine) : (indexInLine, line);
            // A callback may have changed the size of the grid. The next attempt uses the new size.
            GridPos cell = start.Offset(x, y);
            if (FillsColumns)
                cell.AxisFlip();
            // Indexes rise by 1 along a line, so the rest of this line is out of range too.
            if (cell.index < 0 || cell.index >= ItemCount)
                break;
            if (!CreateItem(cell.index, new(cell.pixelX + layout.paddingLeft, -cell.pixelY - layout.paddingTop), out _))
                return false;
        }
        return true;
    }
}

/// <summary>Creates a <see cref="GridScrollList"/> for the scroll view on the same object.</summary>
[ScriptApi]
public sealed class GridScrollListComp : Component
{
    public SceneObject? itemPrefab;
    public GridLayoutSettings layout = new();
    GridScrollList? list;

    public GridScrollList GetList()
    {
        if (HotFix.Replaces(384, out GridScrollList result, this))
            return result;
        // A destroyed list is replaced by a new one. Assigning another object to layout does not
        // affect a list that already exists.
        if (list is null or { IsDestroyed: true })
            list = new(GetComponent<ScrollView>()!, itemPrefab!, layout);
        return list;
    }
}
