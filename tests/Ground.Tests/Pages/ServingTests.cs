/*
 * Checks which pages of a virtual ground texture get tiles, in which order, and which page a
 * lookup then returns. All tests but the last create a PaintedGround, call Update with the pages
 * in view once per simulated frame, and compare Latest, the pages painted by that call, with
 * Shown, the page found at a position. A frame paints a limited number of tiles, so several
 * expectations depend on the number of Update calls. The last test checks the binary heap alone
 * against a dictionary.
 */
using EngineTests;
using NimbraRenderer.RVT;
using static GroundTests.Pages.PaintedGround;

namespace GroundTests.Pages;

public sealed class ServingTests : EngineTest
{
    [Fact]
    public void LargePagesComeFirstAndThenAllThatIsSeen()
    {
        PaintedGround ground = new(tilesPerSide: 8);
        TexturePage[] seen = [.. Square(0, 14, 6, 4)];
        ground.Update([]);
        Assert.False(ground.Space.IsComplete);
        ground.Update(seen);
        // Coarser pages around the visible area are painted first, up to the limit per frame.
        Assert.Equal([4, 4, 3, 3, 3, 3, 2, 2], ground.Latest.Select(page => page.Level));
        // Only two of the four level 2 pages fit in this frame, so a place shows level 2 or still
        // level 3.
        Assert.All(seen, page => Assert.InRange(ground.Shown(page.X, page.Z)!.Value.Level, 2, 3));
        Assert.Null(ground.Shown(40, 40));
        Assert.False(ground.Space.IsComplete);
        // The 16 seen pages and the coarser ones that contain them are 2 + 4 + 4 + 4 + 16 = 30
        // tiles, which need four frames of 8.
        for (int i = 0; i < 3; i++)
            ground.Update(seen);
        Assert.All(seen, page => Assert.Equal(page, ground.Shown(page.X, page.Z)));
        Assert.True(ground.Space.IsComplete);
        // For a coarser level of detail, the coarser pages are used, which are still available.
        Assert.Equal(3, ground.Shown(14, 6, 3)!.Value.Level);
        ground.Update(seen);
        Assert.Empty(ground.Latest);
        Assert.False(ground.System.PendingData());
    }

    [Fact]
    public void WhatIsDistantWaitsUntilAllElseIsThere()
    {
        PaintedGround ground = new(tilesPerSide: 8);
        TexturePage[] distant = [.. Square(4, 16, 16, 3)];
        for (int i = 0; i < 2; i++)
        {
            ground.Update(Square(0, 0, 0, 4), distant: distant);
            Assert.Empty(ground.Latest.Intersect(distant));
        }
        // The 16 pages in view need 7 coarser ones, 23 tiles in all. The first two frames paint
        // 16, and the next two have room for the other 7 and the 9 distant pages.
        for (int i = 0; i < 2; i++)
            ground.Update(Square(0, 0, 0, 4), distant: distant);
        Assert.All(distant, page => Assert.Equal(page, ground.Shown(page.X, page.Z)));
    }

    /// <summary>For any camera position, the page table must refer only to tiles that contain the right position.</summary>
    [Fact]
    public void NoPlaceIsEverShownByOtherGround()
    {
        var random = new System.Random(5);
        // The 36 tiles match the 36 pages requested per round, so moving the camera forces tiles
        // to be reused for other places.
        PaintedGround ground = new(tilesPerSide: 6);
        var (x, z) = (30, 30);
        for (int i = 0; i < 400; i++)
        {
            (x, z) = random.Next(20) == 0 ? (random.Next(64), random.Next(64)) : (x + random.Next(-2, 3), z + random.Next(-2, 3));
            var seen = Enumerable.Range(0, 4).SelectMany(level => Square(level, x >> level << level, z >> level << level, 3));
            ground.Update(seen, isBroken: page => page is { Level: 1, X: 12 });
            if (i % 50 == 0)
                ground.System.UnmapPages(0, random.Next(64), random.Next(64), 9, 5);
            if (i % 130 == 0)
                ground.System.Refresh();
            ground.CheckEverywhere();
        }
        Assert.Contains("it is broken", TakeProblem());
    }

    [Fact]
    public void MoreThanFitsIsShownByLargerPages()
    {
        PaintedGround ground = new(tilesPerSide: 8);
        TexturePage[] seen = [.. Square(0, 0, 0, 16)];
        for (int i = 0; i < 12; i++)
            ground.Update(seen);
        // Levels 4 to 2 take 1 + 4 + 16 = 21 of the 64 tiles. Level 1 would add 64 more, so it is
        // left out as a whole rather than painted in part.
        Assert.All(seen, page => Assert.Equal(2, ground.Shown(page.X, page.Z)!.Value.Level));
        Assert.True(ground.Space.IsComplete);
        Assert.Empty(ground.Latest);
    }

    [Fact]
    public void AFaultCostsItsOwnTile()
    {
        PaintedGround ground = new(
            tilesPerSide: 8,
            (int x, int z, int level, out ItemRenderInfo[]? items) =>
            {
                items = null;
                return (x, z, level) == (2, 0, 0) ? throw new FileNotFoundException("no such file") : null;
            }
        );
        for (int i = 0; i < 4; i++)
            ground.Update(Square(0, 0, 0, 4), isBroken: page => page == new TexturePage(0, 0, 2));
        Assert.Equal(1, ground.Shown(2, 0)!.Value.Level);
        Assert.Equal(1, ground.Shown(0, 2)!.Value.Level);
        Assert.Equal(0, ground.Shown(3, 0)!.Value.Level);
        // A failed page counts as settled: the space is complete although two places stay at level
        // 1.
        Assert.True(ground.Space.IsComplete);
        Assert.Contains("no such file", TakeProblem());
        Assert.Contains("it is broken", TakeProblem());

        // After the page is unmapped, painting is attempted again.
        ground.System.UnmapPages(0, 0, 2, 1, 1);
        ground.Update(Square(0, 0, 0, 4));
        Assert.Equal(0, ground.Shown(0, 2)!.Value.Level);
    }

    [Fact]
    public void NothingIsLeftOfWhatWasThereBefore()
    {
        PaintedGround ground = new(tilesPerSide: 8);
        ground.Update(Square(0, 0, 0, 1));
        Assert.NotNull(ground.Shown(0, 0));
        ground.System.UnmapPages(0, 1, 1, 1, 1);
        ground.Publish();
        // Only the finest page at (0, 0) does not overlap the unmapped area, so the coarser pages are removed.
        Assert.Equal(0, ground.Shown(0, 0)!.Value.Level);
        // The level 1 page covers (0, 0) to (1, 1), so its removal leaves (1, 0) without any page.
        Assert.Null(ground.Shown(1, 0));
        ground.System.Dispose();
        ground.Publish();
        Assert.Null(ground.Shown(0, 0));
        ground.Update(Square(0, 0, 0, 1));
        Assert.NotNull(ground.Shown(0, 0));
    }

    [Fact]
    public void RequestsBesideTheGroundAreLeftOut()
    {
        PaintedGround ground = new(tilesPerSide: 8);
        ground.Update([new(0, 64, 0), new(9, 0, 0), new(0, 4095, 4095)]);
        // Level 9 is brought down to the coarsest level, 4. The other two requests lie outside
        // columns 0 to 63 and give no page, not even a coarser one.
        Assert.Equal([new TexturePage(4, 0, 0)], ground.Latest);
    }

    [Fact]
    public void AHeapGivesItsSmallestFirst()
    {
        var random = new System.Random(3);
        BinaryHeap<int> heap = new(40);
        Dictionary<int, int> keys = [];
        for (int i = 0; i < 2000; i++)
        {
            int index = random.Next(40);
            int key = random.Next(100);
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
            // Min throws for an empty collection, so the smallest key is compared only while there
            // are entries.
            if (keys.Count > 0)
                Assert.Equal(keys.Values.Min(), heap.GetKey(heap.Top()));
        }
        int last = int.MinValue;
        // Pop runs after the assertion, so the top is compared with the key removed before it.
        // Equal keys are allowed, as different indexes can draw the same key.
        for (; heap.Num > 0; last = keys[heap.Pop()])
            Assert.True(keys[heap.Top()] >= last);
    }
}
