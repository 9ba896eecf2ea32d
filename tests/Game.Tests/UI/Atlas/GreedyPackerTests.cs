/*
 * Checks where GreedyPacker places rectangles, how it reuses removed ones and that it never lets
 * them overlap. Insert returns the occupied rectangle, which the caller must keep and pass to
 * Remove to free the space.
 */
using Engine;
using VoskPallad;

namespace GameTests.Atlas;

public sealed class GreedyPackerTests
{
    /// <summary>
    /// Insert returns this value when the rectangle does not fit.
    /// </summary>
    static readonly RectInt noSpace = new(-1, -1, -1, -1);

    [Fact]
    public void RectanglesFillRowsFromBottom()
    {
        var packer = new GreedyPacker(256, 256);
        Assert.Equal(new RectInt(0, 0, 64, 32), packer.Insert(64, 32));
        Assert.Equal(new RectInt(64, 0, 64, 32), packer.Insert(64, 32));
        // Too high for the first row of height 32, so it opens a row at y = 32. The next one is
        // 200 wide, but only 256 - 64 = 192 are left there, so it starts at 32 + 64 = 96.
        Assert.Equal(new RectInt(0, 32, 64, 64), packer.Insert(64, 64));
        Assert.Equal(new RectInt(0, 96, 200, 32), packer.Insert(200, 32));
        Assert.Equal(noSpace, packer.Insert(257, 1));
        // The rows end at 96 + 32 = 128, which leaves a height of 128, one less than requested.
        Assert.Equal(noSpace, packer.Insert(10, 129));
    }

    [Fact]
    public void FreedSpaceIsMergedAndReused()
    {
        var packer = new GreedyPacker(128, 128);
        // Sixteen squares of 32 fill the area of 128 by 128 completely.
        RectInt[] smallRects = [.. Enumerable.Range(0, 16).Select(_ => packer.Insert(32, 32))];
        Assert.Equal(16, smallRects.Distinct().Count());
        Assert.Equal(noSpace, packer.Insert(32, 32));
        packer.Remove(smallRects[5]);
        Assert.Equal(noSpace, packer.Insert(33, 32));
        Assert.Equal(smallRects[5], packer.Insert(32, 32));
        foreach (RectInt rect in smallRects)
            packer.Remove(rect);
        // Succeeds only if all the freed squares have been merged into one free area.
        Assert.Equal(new RectInt(0, 0, 128, 128), packer.Insert(128, 128));
        Assert.Equal(noSpace, packer.Insert(1, 1));
    }

    /// <summary>After random insertions and removals, no rectangles overlap and none exceeds the area.</summary>
    [Fact]
    public void RectanglesNeverOverlap()
    {
        // The fixed seed makes each run use the same sequence.
        var random = new System.Random(7);
        var packer = new GreedyPacker(300, 200);
        var rects = new List<RectInt>();
        for (int i = 0; i < 3000; i++)
        {
            // Two of five steps remove a rectangle, so insertions prevail and the area becomes
            // crowded.
            if (rects.Count > 0 && random.Next(5) < 2)
            {
                int removedIndex = random.Next(rects.Count);
                packer.Remove(rects[removedIndex]);
                rects.RemoveAt(removedIndex);
                continue;
            }
            RectInt addedRect = packer.Insert(random.Next(1, 60), random.Next(1, 60));
            if (addedRect == noSpace)
                continue;
            Assert.True(addedRect is { x: >= 0, y: >= 0, xMax: <= 300, yMax: <= 200 });
            // The maxima are exclusive, so rectangles that merely touch do not overlap.
            Assert.DoesNotContain(
                rects,
                other =>
                    addedRect.x < other.xMax && other.x < addedRect.xMax && addedRect.y < other.yMax && other.y < addedRect.yMax
            );
            rects.Add(addedRect);
        }
        // Guards against a packer that rejects everything and so passes the checks above.
        Assert.NotEmpty(rects);
    }
}
