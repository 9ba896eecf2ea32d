/*
 * Checks which pages of a virtual texture are painted, in what order, and what the page table
 * shows meanwhile. TestVirtualTexture runs one update per call of Update, PaintedPages lists the
 * pages painted by it, and DisplayedPage tells which page is shown at a position. Page positions
 * count in pages of the finest level, also for coarser pages, which are aligned to multiples of
 * their size. Where a page is missing, a coarser page that covers it is shown. The last test
 * checks the BinaryHeap on its own.
 */
using EngineTests;
using NimbraRenderer.RVT;
using static GroundTests.Pages.TestVirtualTexture;

namespace GroundTests.Pages;

public sealed class PageUpdateTests : EngineTest
{
    [Fact]
    public void CoarsePagesArePaintedFirst()
    {
        TestVirtualTexture texture = new(tilesPerSide: 8);
        // The square covers x 14 to 17 and z 6 to 9. It crosses x = 16, so it needs two pages of
        // level 4 and four each of levels 3, 2 and 1. The first eight painted pages therefore end
        // in the middle of level 2.
        TexturePage[] visiblePages = [.. PageSquare(0, 14, 6, 4)];
        texture.Update([]);
        Assert.False(texture.Space.IsComplete);
        texture.Update(visiblePages);
        // Coarser pages around the visible area are painted first, up to the limit per frame.
        Assert.Equal([4, 4, 3, 3, 3, 3, 2, 2], texture.PaintedPages.Select(page => page.Level));
        Assert.All(visiblePages, page => Assert.InRange(texture.DisplayedPage(page.X, page.Z)!.Value.Level, 2, 3));
        Assert.Null(texture.DisplayedPage(40, 40));
        Assert.False(texture.Space.IsComplete);
        // Two pages of level 2, four of level 1 and 16 of level 0 remain. These 22 pages fit into
        // three updates of eight.
        for (int i = 0; i < 3; i++)
            texture.Update(visiblePages);
        Assert.All(visiblePages, page => Assert.Equal(page, texture.DisplayedPage(page.X, page.Z)));
        Assert.True(texture.Space.IsComplete);
        // For a coarser level of detail, the coarser pages are used, which are still available.
        Assert.Equal(3, texture.DisplayedPage(14, 6, 3)!.Value.Level);
        // Nothing is left to paint, so another update with the same pages must stay idle.
        texture.Update(visiblePages);
        Assert.Empty(texture.PaintedPages);
        Assert.False(texture.System.PendingData());
    }

    [Fact]
    public void DistantPagesArePaintedLast()
    {
        TestVirtualTexture texture = new(tilesPerSide: 8);
        // Nine pages of level 4, at x and z 16, 32 and 48, which do not cover the near square at
        // (0, 0).
        TexturePage[] distantPages = [.. PageSquare(4, 16, 16, 3)];
        // The near square needs 16 + 4 + 1 + 1 + 1 = 23 pages over all levels. At eight per
        // update, the first two updates have no room for distant pages.
        for (int i = 0; i < 2; i++)
        {
            texture.Update(PageSquare(0, 0, 0, 4), distantPages: distantPages);
            Assert.Empty(texture.PaintedPages.Intersect(distantPages));
        }
        // The third update paints the last seven near pages and one distant page, and the fourth
        // paints the other eight.
        for (int i = 0; i < 2; i++)
            texture.Update(PageSquare(0, 0, 0, 4), distantPages: distantPages);
        Assert.All(distantPages, page => Assert.Equal(page, texture.DisplayedPage(page.X, page.Z)));
    }

    /// <summary>Tests at random camera positions that the page table only refers to tiles with the right position.</summary>
    [Fact]
    public void PageTableNeverShowsOtherPositions()
    {
        // The fixed seed repeats the same camera path in each run, so a failure can be reproduced.
        var random = new System.Random(5);
        TestVirtualTexture texture = new(tilesPerSide: 6);
        // About one step in 20 jumps to a random place, and the others move by up to two pages per
        // axis. Small steps can also leave the terrain, so positions outside it are covered too.
        var (x, z) = (30, 30);
        for (int i = 0; i < 400; i++)
        {
            (x, z) = random.Next(20) == 0 ? (random.Next(64), random.Next(64)) : (x + random.Next(-2, 3), z + random.Next(-2, 3));
            // Requests 3 by 3 pages on each of the levels 0 to 3. The two shifts round down to a
            // multiple of the page size, for example 13 to 12 at level 2.
            var visiblePages = Enumerable
                .Range(0, 4)
                .SelectMany(level => PageSquare(level, x >> level << level, z >> level << level, 3));
            texture.Update(visiblePages, isBroken: page => page is { Level: 1, X: 12 });
            // Unmapping and refreshing at different intervals mixes removed pages with cached and
            // newly painted ones.
            if (i % 50 == 0)
                texture.System.UnmapPages(0, random.Next(64), random.Next(64), 9, 5);
            if (i % 130 == 0)
                texture.System.Refresh();
            texture.CheckAllPages();
        }
        Assert.Contains("it is broken", TakeProblem());
    }

    [Fact]
    public void CoarserPagesAreUsedIfTilesAreFull()
    {
        TestVirtualTexture texture = new(tilesPerSide: 8);
        // There are 8 * 8 = 64 tiles, but the square has 256 pages of level 0. Level 1 with its
        // coarser pages needs 64 + 16 + 4 + 1 = 85 tiles, while level 2 needs only 21, so level 2
        // is the finest that fits.
        TexturePage[] visiblePages = [.. PageSquare(0, 0, 0, 16)];
        for (int i = 0; i < 12; i++)
            texture.Update(visiblePages);
        Assert.All(visiblePages, page => Assert.Equal(2, texture.DisplayedPage(page.X, page.Z)!.Value.Level));
        // The space counts as complete although finer pages were requested, and it must not keep
        // repainting to reach them.
        Assert.True(texture.Space.IsComplete);
        Assert.Empty(texture.PaintedPages);
    }

    [Fact]
    public void TileErrorAffectsOnlyItsTile()
    {
        TestVirtualTexture texture = new(
            tilesPerSide: 8,
            (int x, int z, int level, out ItemRenderInfo[]? items) =>
            {
                items = null;
                return (x, z, level) == (2, 0, 0) ? throw new FileNotFoundException("no such file") : null;
            }
        );
        // Two pages fail in different ways: the items of (2, 0) cannot be read, and painting (0,
        // 2) fails. Both positions then show their page of level 1.
        for (int i = 0; i < 4; i++)
            texture.Update(PageSquare(0, 0, 0, 4), isBroken: page => page == new TexturePage(0, 0, 2));
        Assert.Equal(1, texture.DisplayedPage(2, 0)!.Value.Level);
        Assert.Equal(1, texture.DisplayedPage(0, 2)!.Value.Level);
        // This page has the same coarser page as the failed one at (2, 0), but is still painted.
        Assert.Equal(0, texture.DisplayedPage(3, 0)!.Value.Level);
        Assert.True(texture.Space.IsComplete);
        Assert.Contains("no such file", TakeProblem());
        Assert.Contains("it is broken", TakeProblem());

        // After the page is unmapped, painting is attempted again.
        texture.System.UnmapPages(0, 0, 2, 1, 1);
        // No page is broken in this update, so the unmapped page can now be painted.
        texture.Update(PageSquare(0, 0, 0, 4));
        Assert.Equal(0, texture.DisplayedPage(0, 2)!.Value.Level);
    }

    [Fact]
    public void UnmappedPagesAreRemoved()
    {
        TestVirtualTexture texture = new(tilesPerSide: 8);
        texture.Update(PageSquare(0, 0, 0, 1));
        Assert.NotNull(texture.DisplayedPage(0, 0));
        // Position (1, 1) lies in the pages of levels 1 to 4 that also cover (0, 0).
        texture.System.UnmapPages(0, 1, 1, 1, 1);
        texture.Publish();
        // Only the finest page at (0, 0) does not overlap the unmapped area, so the coarser pages are removed.
        Assert.Equal(0, texture.DisplayedPage(0, 0)!.Value.Level);
        Assert.Null(texture.DisplayedPage(1, 0));
        texture.System.Dispose();
        texture.Publish();
        Assert.Null(texture.DisplayedPage(0, 0));
        // The system must be usable again after Dispose, so this update paints the pages anew.
        texture.Update(PageSquare(0, 0, 0, 1));
        Assert.NotNull(texture.DisplayedPage(0, 0));
    }

    [Fact]
    public void RequestsOutsideTerrainAreIgnored()
    {
        TestVirtualTexture texture = new(tilesPerSide: 8);
        // Position 64 is the first one past the last page, 63. The other two requests have a level
        // that is too high and a position far outside.
        texture.Update([new(0, 64, 0), new(9, 0, 0), new(0, 4095, 4095)]);
        Assert.Equal([new TexturePage(4, 0, 0)], texture.PaintedPages);
    }

    [Fact]
    public void HeapReturnsSmallestKeyFirst()
    {
        var random = new System.Random(3);
        BinaryHeap<int> heap = new(40);
        // Holds the expected key of each index in the heap, as a simple model to compare with.
        Dictionary<int, int> keys = [];
        for (int i = 0; i < 2000; i++)
        {
            int index = random.Next(40);
            int key = random.Next(100);
            // An absent index is added. A present one is removed in about a third of the cases and
            // otherwise gets a new key, which can be smaller or larger than before.
            if (!heap.IsPresent(index))
                heap.Add(key, index);
            else if (random.Next(3) == 0)
                heap.Remove(index);
            else
                heap.Update(key, index);
            if (heap.IsPresent(index))
                keys[index] = key;
            else
                keys.Remove(index);
            Assert.Equal(keys.Count, heap.Num);
            // Min would throw on an empty model. Keys can occur twice, so the smallest key is
            // compared and not the index that has it.
            if (keys.Count > 0)
                Assert.Equal(keys.Values.Min(), heap.GetKey(heap.Top()));
        }
        int lastKey = int.MinValue;
        // Empties the heap and checks that the keys never decrease. Pop returns an index, and its
        // key is still in the model because the model is no longer changed.
        for (; heap.Num > 0; lastKey = keys[heap.Pop()])
            Assert.True(keys[heap.Top()] >= lastKey);
    }
}
