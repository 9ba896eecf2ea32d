using Engine;
using VoskPallad;

namespace GameTests.Atlas;

public sealed class GreedyPackerTests
{
    static readonly RectInt none = new(-1, -1, -1, -1);

    [Fact]
    public void PiecesFillRowsFromBelow()
    {
        var packer = new GreedyPacker(256, 256);
        Assert.Equal(new RectInt(0, 0, 64, 32), packer.Insert(64, 32));
        Assert.Equal(new RectInt(64, 0, 64, 32), packer.Insert(64, 32));
        Assert.Equal(new RectInt(0, 32, 64, 64), packer.Insert(64, 64));
        Assert.Equal(new RectInt(0, 96, 200, 32), packer.Insert(200, 32));
        Assert.Equal(none, packer.Insert(257, 1));
        Assert.Equal(none, packer.Insert(10, 129));
    }

    [Fact]
    public void WhatIsGivenBackServesPiecesOfAnySize()
    {
        var packer = new GreedyPacker(128, 128);
        RectInt[] small = [.. Enumerable.Range(0, 16).Select(_ => packer.Insert(32, 32))];
        Assert.Equal(16, small.Distinct().Count());
        Assert.Equal(none, packer.Insert(32, 32));
        packer.Remove(small[5]);
        Assert.Equal(none, packer.Insert(33, 32));
        Assert.Equal(small[5], packer.Insert(32, 32));
        foreach (RectInt place in small)
            packer.Remove(place);
        Assert.Equal(new RectInt(0, 0, 128, 128), packer.Insert(128, 128));
        Assert.Equal(none, packer.Insert(1, 1));
    }

    /// <summary>After random insertions and removals, no rectangles overlap and none exceeds the area.</summary>
    [Fact]
    public void PiecesNeverOverlap()
    {
        var random = new System.Random(7);
        var packer = new GreedyPacker(300, 200);
        var places = new List<RectInt>();
        for (int i = 0; i < 3000; i++)
        {
            if (places.Count > 0 && random.Next(5) < 2)
            {
                int gone = random.Next(places.Count);
                packer.Remove(places[gone]);
                places.RemoveAt(gone);
                continue;
            }
            RectInt added = packer.Insert(random.Next(1, 60), random.Next(1, 60));
            if (added == none)
                continue;
            Assert.True(added is { x: >= 0, y: >= 0, xMax: <= 300, yMax: <= 200 });
            Assert.DoesNotContain(
                places,
                other => added.x < other.xMax && other.x < added.xMax && added.y < other.yMax && other.y < added.yMax
            );
            places.Add(added);
        }
        Assert.NotEmpty(places);
    }
}
