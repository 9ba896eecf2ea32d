/*
 * Tests the grid list, which derives its columns and rows from the constraint, the entry count and
 * the view, and creates items for visible cells. Changes to the entries, the scroll position or
 * the view size are followed by a simulated frame, in which the list updates its items. The cells
 * are 100 x 40 units, as in the template of the base class.
 */
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Lists;

public sealed class GridScrollListTests : ListTest
{
    [Theory]
    [InlineData(EGridConstraint.FIXED_COLUMN_COUNT, 4, 10, 4, 3)]
    [InlineData(EGridConstraint.FIXED_COLUMN_COUNT, 4, 3, 3, 1)]
    [InlineData(EGridConstraint.FIXED_COLUMN_COUNT, 0, 3, 1, 3)]
    [InlineData(EGridConstraint.FIXED_ROW_COUNT, 2, 5, 3, 2)]
    [InlineData(EGridConstraint.FLEXIBLE, 9, 10, 4, 3)]
    [InlineData(EGridConstraint.FLEXIBLE, 9, 0, 4, 0)]
    public void ItemsFillRowsOrColumns(EGridConstraint constraint, int constraintCount, int count, int columns, int rows)
    {
        view.rectTransform.sizeDelta = new(500f, 160f);
        var layout = new GridLayoutSettings
        {
            paddingLeft = 10f,
            paddingRight = 10f,
            gapX = 20f,
            constraint = constraint,
            constraintCount = constraintCount,
        };
        var list = new GridScrollList(view, template.sceneObject, layout);
        list.AddRange(Enumerable.Range(0, count));
        InputSimulator.Wait(1);
        Assert.Equal((columns, rows), (list.colCount, list.rowCount));
        // A flexible grid writes the calculated column count into the settings: four cells and
        // three gaps need 460 of the 480 units between the paddings. A fixed count stays as it
        // was, even if it is 0 and one column is used.
        Assert.Equal(constraint == EGridConstraint.FLEXIBLE ? 4 : constraintCount, layout.constraintCount);
        bool fillsColumns = constraint == EGridConstraint.FIXED_ROW_COUNT;
        for (int i = 0; i < count; i++)
        {
            // With a fixed row count the entries run down the columns first: entry 3 of two rows
            // is at (1, 1), hence at 130, -40.
            var (x, y) = fillsColumns ? (i / rows, i % rows) : (i % columns, i / columns);
            if (list.GetShowingItem(i) is { } item)
                Assert.Equal(new Vector2(10f + x * 120f, -y * 40f), item.rectTransform.anchoredPosition);
            else
                Assert.True(x * 120f >= 500f || y * 40f >= 160f);
        }
    }

    [Fact]
    public void GridAdaptsToViewAndKeepsCellSize()
    {
        var list = new GridScrollList(view, template.sceneObject, new() { paddingTop = 50f });
        // Cells have a fixed size, so a height set by the callback must have no effect.
        list.onRenderItem += (item, _, _, _) => item.height = 70f;
        list.AddRange(Enumerable.Range(0, 1000));
        InputSimulator.Wait(1);
        // Below the padding of 50, rows start at 50, 90 and 130. The next one would start at 170,
        // outside the view of 160.
        Assert.Equal((1, 3), (list.colCount, ActiveItems().Length));
        Assert.All(ActiveItems(), item => Assert.Equal(40f, item.rect.height));

        // The last pixel of the first row is still visible.
        list.ScrollToPosition(0f, 89f);
        InputSimulator.Wait(1);
        Assert.Equal(0, list.lastStartIndex);
        // A negative index counts as 0, whose row starts below the padding.
        list.ScrollToItem(-5);
        Assert.Equal(50f, content.anchoredPosition.y);
        view.rectTransform.sizeDelta = new(300f, 160f);
        // The scroll is requested before the frame in which three columns replace the single one,
        // so its target must fit the new rows.
        list.ScrollToItem(999);
        InputSimulator.Wait(1);
        Assert.Equal(3, list.colCount);
        Assert.True(list.CheckItemShowing(999));
    }

    [Fact]
    public void EachEntryHasOneItemIfCallbackNarrowsView()
    {
        view.rectTransform.sizeDelta = new(400f, 160f);
        var list = new GridScrollList(view, template.sceneObject, null);
        list.onRenderItem += (_, _, index, _) =>
        {
            // Entry 6 is in the second of the four-column rows, so the view shrinks in the middle
            // of an update whose items were placed for the old column count.
            if (index != 6)
                return;
            view.rectTransform.sizeDelta = new(200f, 160f);
            list.ScrollToItem(0);
        };
        list.AddRange(Enumerable.Range(0, 100));
        InputSimulator.Wait(2);
        // Two columns fit into 200 units. Four rows fill the height of 160, and a fifth begins at
        // its lower edge.
        Assert.Equal(2 * 5, ActiveItems().Length);
    }
}
