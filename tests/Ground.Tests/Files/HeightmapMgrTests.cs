using EngineTests;
using NimbraRenderer.RVT;

namespace GroundTests.Files;

public sealed class HeightmapMgrTests : EngineTest
{
    readonly MadeLand land = new();
    readonly HeightmapMgr heights;
    int pass;

    public HeightmapMgrTests() => heights = new("heights/", "Land", MadeLand.Row) { Open = land.Open };

    public override void Dispose()
    {
        heights.Dispose();
        base.Dispose();
    }

    [Fact]
    public void APieceIsReadOnceAndForItsOwnChunks()
    {
        HeightData far = Await(5, 7, 2);
        Assert.Equal((1, 1, 2), (far.x, far.z, far.mip));
        Assert.Same(far, heights.GetHeightmap(4, 4, ++pass, 2));
        Assert.Equal((3, 17, 0), KeyOf(Await(3, 17, 0)));
        Assert.Equal((3, 1, 1), KeyOf(Await(7, 3, 1)));
        Assert.Equal(3 + 17 * 256, Await(3, 17, 0).GetHeightData()[5]);
        Assert.Equal(["Land_mip2_1_1_H", "Land_mip0_3_17_H", "Land_mip1_3_1_H"], land.Read);
    }

    [Fact]
    public void WhatWasUsedLongestAgoMakesRoom()
    {
        for (int x = 0; x < 32; x++)
            Await(x, 0, 0);
        Await(0, 0, 0);
        Await(40, 0, 0);
        Assert.NotNull(heights.GetHeightmap(0, 0, ++pass, 0));
        Assert.NotNull(heights.GetHeightmap(2, 0, pass, 0));
        Assert.Null(heights.GetHeightmap(1, 0, pass, 0));
        Await(1, 0, 0);
        Assert.Equal(34, land.Read.Count);
    }

    /// <summary>A tile that waits to be painted needs its heights, so they are kept until the next pass.</summary>
    [Fact]
    public void NothingIsTakenFromThePassThatUsesIt()
    {
        for (int x = 0; x < 32; x++)
            Await(x, 0, 0);
        pass++;
        for (int x = 0; x < 32; x++)
            Assert.NotNull(heights.GetHeightmap(x, 0, pass, 0));
        Assert.Null(heights.GetHeightmap(40, 0, pass, 0));
        Assert.All(Enumerable.Range(0, 32), x => Assert.NotNull(heights.GetHeightmap(x, 0, pass, 0)));
        Await(40, 0, 0);
    }

    [Fact]
    public void OfWhatIsWantedNowTheCoarsestIsReadFirst()
    {
        // One of the two loading threads stays blocked.
        land.Stuck = "Land_mip0_0_0_H";
        land.HoldBack();
        heights.GetHeightmap(0, 0, ++pass, 0);
        heights.GetHeightmap(1, 0, pass, 0);
        FramesUntil(() => land.Begun == 2);
        heights.GetHeightmap(9, 9, ++pass, 0);
        heights.GetHeightmap(3, 0, ++pass, 0);
        heights.GetHeightmap(2, 0, pass, 0);
        heights.GetHeightmap(2, 0, pass, 3);
        land.LetGo();
        FramesUntil(() => land.Read.Count == 5);
        string[] expected = ["Land_mip0_1_0_H", "Land_mip3_0_0_H", "Land_mip0_3_0_H", "Land_mip0_2_0_H", "Land_mip0_9_9_H"];
        Assert.Equal(expected, land.Read);
        land.End();
    }

    public static TheoryData<string, byte[]?> BadFiles()
    {
        byte[] good = MadeLand.Heights("Land_mip0_1_1_H");
        byte[] lying = [.. good];
        lying[^(2 * MadeLand.Row * MadeLand.Row + 1)] = 0x7F;
        return new()
        {
            { "missing", null },
            { "empty", [] },
            { "cut", good[..^5] },
            { "no bundle", [.. Enumerable.Repeat((byte)7, 700)] },
            { "a length that lies", lying },
            { "too many heights", MadeLand.Heights("Land_mip0_1_1_H", MadeLand.Row + 1) },
            { "other ground", MadeLand.Heights("Land_mip0_1_2_H") },
        };
    }

    [Theory]
    [MemberData(nameof(BadFiles))]
    public void ABadFileIsToldOfOnceAndCostsItsOwnGround(string _, byte[]? file)
    {
        land.Odd["Land_mip0_1_1_H"] = file;
        Assert.Null(heights.GetHeightmap(1, 1, ++pass, 0));
        FramesUntil(() => heights.TakeNews());
        for (int x = 2; x < 50; x++)
            Await(x, 1, 0);
        Assert.Null(heights.GetHeightmap(1, 1, ++pass, 0));
        Assert.Single(land.Read, "Land_mip0_1_1_H");
        Assert.StartsWith("heights/Land_mip0_1_1_H.ab cannot be used", TakeProblem());
    }

    static (int, int, int) KeyOf(HeightData heights) => (heights.x, heights.z, heights.mip);

    HeightData Await(int x, int z, int mip)
    {
        HeightData? found = null;
        FramesUntil(() => (found = heights.GetHeightmap(x, z, ++pass, mip)) is not null);
        return found!;
    }
}
