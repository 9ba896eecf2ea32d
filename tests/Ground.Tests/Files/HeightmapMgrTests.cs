/*
 * Checks how HeightmapMgr loads, caches and replaces height tiles, with GeneratedTerrainFiles in
 * place of the disk. Requests return null until a loading thread has read the file, so WaitForTile
 * repeats them while frames run. The shared updateNumber tells the manager which requests belong
 * to the same update, and this decides which tiles may be replaced and which files are read first.
 * The recorded order in ReadFiles shows what was really read.
 */
using EngineTests;
using NimbraRenderer.RVT;

namespace GroundTests.Files;

public sealed class HeightmapMgrTests : EngineTest
{
    readonly GeneratedTerrainFiles files = new();
    readonly HeightmapMgr heights;
    int updateNumber;

    public HeightmapMgrTests() => heights = new("heights/", "Land", GeneratedTerrainFiles.RowLength) { ReadFile = files.Open };

    public override void Dispose()
    {
        heights.Dispose();
        base.Dispose();
    }

    [Fact]
    public void HeightTileIsReadOnceForItsChunks()
    {
        // At level 2, a tile covers 4 by 4 chunks, so chunk (5, 7) belongs to tile (5 >> 2, 7 >>
        // 2) = (1, 1), and so does chunk (4, 4) below.
        HeightData coarseTile = WaitForTile(5, 7, 2);
        Assert.Equal((1, 1, 2), (coarseTile.x, coarseTile.z, coarseTile.mip));
        Assert.Same(coarseTile, heights.GetHeightmap(4, 4, ++updateNumber, 2));
        Assert.Equal((3, 17, 0), KeyOf(WaitForTile(3, 17, 0)));
        Assert.Equal((3, 1, 1), KeyOf(WaitForTile(7, 3, 1)));
        // The file repeats the bytes 3 and 17, which form the little-endian number 3 + 17 * 256 =
        // 4355. This tile is already loaded, so the request adds no file to the list below.
        Assert.Equal(3 + 17 * 256, WaitForTile(3, 17, 0).GetHeightData()[5]);
        Assert.Equal(["Land_mip2_1_1_H", "Land_mip0_3_17_H", "Land_mip1_3_1_H"], files.ReadFiles);
    }

    [Fact]
    public void LeastRecentlyUsedTileIsReplaced()
    {
        // Fills all 32 places of the cache, with tile 0 as the oldest.
        for (int x = 0; x < 32; x++)
            WaitForTile(x, 0, 0);
        // Using tile 0 again makes tile 1 the least recently used one, so tile 40 takes its place.
        WaitForTile(0, 0, 0);
        WaitForTile(40, 0, 0);
        Assert.NotNull(heights.GetHeightmap(0, 0, ++updateNumber, 0));
        Assert.NotNull(heights.GetHeightmap(2, 0, updateNumber, 0));
        Assert.Null(heights.GetHeightmap(1, 0, updateNumber, 0));
        WaitForTile(1, 0, 0);
        // 32 first reads, one for tile 40 and one to read tile 1 again.
        Assert.Equal(34, files.ReadFiles.Count);
    }

    /// <summary>A tile that waits to be painted needs its heights, so they are kept until the next pass.</summary>
    [Fact]
    public void TilesInUseAreNotReplaced()
    {
        for (int x = 0; x < 32; x++)
            WaitForTile(x, 0, 0);
        updateNumber++;
        // All 32 tiles are requested with the same update number, so none may give way to tile 40
        // during this update.
        for (int x = 0; x < 32; x++)
            Assert.NotNull(heights.GetHeightmap(x, 0, updateNumber, 0));
        Assert.Null(heights.GetHeightmap(40, 0, updateNumber, 0));
        Assert.All(Enumerable.Range(0, 32), x => Assert.NotNull(heights.GetHeightmap(x, 0, updateNumber, 0)));
        // WaitForTile raises the update number, after which an older tile can be replaced.
        WaitForTile(40, 0, 0);
    }

    [Fact]
    public void LatestRequestsAreReadCoarsestFirst()
    {
        // One of the two loading threads stays blocked.
        files.BlockedFile = "Land_mip0_0_0_H";
        files.BlockReads();
        heights.GetHeightmap(0, 0, ++updateNumber, 0);
        heights.GetHeightmap(1, 0, updateNumber, 0);
        // Both loading threads must hold a file before more requests follow. Otherwise one of the
        // later files could be taken early and the order would vary.
        RunFramesUntil(() => files.StartedReads == 2);
        heights.GetHeightmap(9, 9, ++updateNumber, 0);
        heights.GetHeightmap(3, 0, ++updateNumber, 0);
        heights.GetHeightmap(2, 0, updateNumber, 0);
        heights.GetHeightmap(2, 0, updateNumber, 3);
        files.ResumeReads();
        // A name is recorded only after its read is released, so the blocked file is not among
        // these five. The newest update comes first, and within it the coarser level, then the
        // order of the requests.
        RunFramesUntil(() => files.ReadFiles.Count == 5);
        string[] expected = ["Land_mip0_1_0_H", "Land_mip3_0_0_H", "Land_mip0_3_0_H", "Land_mip0_2_0_H", "Land_mip0_9_9_H"];
        Assert.Equal(expected, files.ReadFiles);
        files.ReleaseBlockedFile();
    }

    public static TheoryData<string, byte[]?> InvalidFiles()
    {
        byte[] validFile = GeneratedTerrainFiles.CreateHeights("Land_mip0_1_1_H");
        byte[] fileWithWrongLength = [.. validFile];
        // The heights take 2 * 16 * 16 = 512 bytes, and this changes the byte just before the last
        // 512.
        fileWithWrongLength[^(2 * GeneratedTerrainFiles.RowLength * GeneratedTerrainFiles.RowLength + 1)] = 0x7F;
        return new()
        {
            { "missing", null },
            { "empty", [] },
            { "truncated", validFile[..^5] },
            { "not a bundle", [.. Enumerable.Repeat((byte)7, 700)] },
            { "wrong length", fileWithWrongLength },
            { "too many heights", GeneratedTerrainFiles.CreateHeights("Land_mip0_1_1_H", GeneratedTerrainFiles.RowLength + 1) },
            { "other chunk", GeneratedTerrainFiles.CreateHeights("Land_mip0_1_2_H") },
        };
    }

    [Theory]
    [MemberData(nameof(InvalidFiles))]
    public void InvalidFileIsLoggedOnceAndAffectsOnlyItsTile(string _, byte[]? file)
    {
        files.Replacements["Land_mip0_1_1_H"] = file;
        Assert.Null(heights.GetHeightmap(1, 1, ++updateNumber, 0));
        RunFramesUntil(() => heights.CheckForNewFiles());
        // Loads 48 other tiles, more than the cache can hold, to show that the failed file is not
        // read again even when tiles are replaced.
        for (int x = 2; x < 50; x++)
            WaitForTile(x, 1, 0);
        Assert.Null(heights.GetHeightmap(1, 1, ++updateNumber, 0));
        Assert.Single(files.ReadFiles, "Land_mip0_1_1_H");
        Assert.StartsWith("Cannot load the terrain file heights/Land_mip0_1_1_H.ab: ", TakeProblem());
    }

    static (int, int, int) KeyOf(HeightData tile) => (tile.x, tile.z, tile.mip);

    /// <summary>
    /// Each attempt counts as a new update, so tiles from earlier calls do not stay in use and
    /// block the load.
    /// </summary>
    HeightData WaitForTile(int x, int z, int mip)
    {
        HeightData? tile = null;
        RunFramesUntil(() => (tile = heights.GetHeightmap(x, z, ++updateNumber, mip)) is not null);
        return tile!;
    }
}
