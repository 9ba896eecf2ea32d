/*
 * Checks which terrain pages the quad trees request for a camera, and the height ranges and reuse
 * of the detailed trees. UpdateQuadTree moves a tree to a chunk, UpdateVisibility then selects
 * tiles by distance and view volume, and GatherRequestInfo returns the result, so the calls must
 * come in this order. Requests count tiles from the corner of the map, not of the chunk, and X and
 * Z unpack them.
 */
using Engine;
using Engine.Rendering;
using EngineTests;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class QuadTreeTests : EngineTest
{
    const int TilesPerSide = 32;
    const float TileSize = 2f;

    static readonly FrustumPlanes unlimitedView = FrustumPlanes.FromBounds(new(default, Vector3.one * 10000f));

    readonly SandboxRVTVolume volume = new() { LODSettings = [10, 20, 40, 80] };

    public QuadTreeTests() => volume.InitVolume(new(-128f, 3f, 64f), 64f, 20f, new(4, 4), (int)TileSize, 128, null, null);

    /// <summary>
    /// Compares the requests with a calculation for each tile: every page that contains a tile at its distance is requested
    /// exactly once.
    /// </summary>
    [Theory]
    [InlineData(0f, 0f)]
    [InlineData(31f, 17f)]
    [InlineData(-50f, 200f)]
    public void PagesAreRequestedOnceAtLevelOfDistance(float x, float z)
    {
        // This is the second chunk of the map in x, which is why 32 is added to the column below.
        Vector3 origin = new(-64f, 0f, 64f);
        TerrainChunkQuadTree tree = new(volume, TilesPerSide, 64f, 4 * TilesPerSide);
        tree.UpdateQuadTree(origin, new(-128f, 3f, 64f), null, new(0f, 5f));
        Vector3 camera = new(origin.x + x, 500f, origin.z + z);
        tree.UpdateVisibility(camera, unlimitedView, ignoreCamHeight: true);

        HashSet<(int, int, int)> expected = [];
        for (int i = 0; i < TilesPerSide * TilesPerSide; i++)
        {
            var (column, row) = (i % TilesPerSide, i / TilesPerSide);
            Vector2 center = new(origin.x + (column + 0.5f) * TileSize, origin.z + (row + 0.5f) * TileSize);
            float distance = (center - new Vector2(camera.x, camera.z)).magnitude;
            // The last level has no maximum distance.
            int level =
                distance < 10f ? 0
                : distance < 20f ? 1
                : distance < 40f ? 2
                : 3;
            // Addition binds tighter than the shift: column 5 at level 2 gives (5 + 32) >> 2 = 9.
            // Tiles of the same page collapse into one entry of the set.
            expected.Add((level, column + TilesPerSide >> level, row >> level));
        }
        var requestedPages = tree.GatherRequestInfo()
            .ToArray()
            .Select(r => (r.mipLevel + 0, X(r) >> r.mipLevel, Z(r) >> r.mipLevel));
        // Sorted sequences are compared, so a page requested twice fails as well.
        Assert.Equal(expected.Order(), requestedPages.Order());
    }

    [Fact]
    public void InvisibleAndEmptyTilesAreNotRequested()
    {
        var heights = new Vector2[4 * TilesPerSide * 4 * TilesPerSide];
        // A minimum above the maximum marks a tile as empty.
        heights.AsSpan().Fill(new(1f, -1f));
        heights[5 + 7 * 4 * TilesPerSide] = new(100f, 101f);
        heights[6 + 7 * 4 * TilesPerSide] = new(0f, 1f);
        TerrainChunkQuadTree tree = new(volume, TilesPerSide, 64f, 4 * TilesPerSide);
        Vector3 origin = new(-128f, 3f, 64f);
        tree.UpdateQuadTree(origin, origin, heights, default);
        Assert.Equal([(5, 7), (6, 7)], VisibleTiles(unlimitedView));
        // The first view volume contains the upper tile only, the second one neither of the two.
        Assert.Equal([(5, 7)], VisibleTiles(FrustumPlanes.FromBounds(new(new(-110f, 90f, 80f), new(100f, 30f, 100f)))));
        Assert.Empty(VisibleTiles(FrustumPlanes.FromBounds(new(new(-110f, 90f, 90f), new(100f, 1000f, 10f)))));
        // Reuse the tree for the next chunk, for which there is no height table.
        tree.UpdateQuadTree(origin + Vector3.right * 64f, origin, null, new(0f, 5f));
        Assert.Contains((TilesPerSide, 0), VisibleTiles(unlimitedView));
        // The camera stays at the first chunk, at least 53 units from this one, so all tiles are
        // at level 3: 32 / 8 = 4 pages per side.
        Assert.Equal(4 * 4, VisibleTiles(unlimitedView).Count);

        List<(int, int)> VisibleTiles(FrustumPlanes planes)
        {
            // This is the center of tile (5, 7), so that tile and its neighbour are requested at
            // level 0 and keep their own coordinates.
            tree.UpdateVisibility(origin + new Vector3(11f, 0f, 15f), planes, ignoreCamHeight: true);
            return [.. tree.GatherRequestInfo().ToArray().Select(r => (X(r), Z(r)))];
        }
    }

    [Fact]
    public void ChunksWithoutTerrainAreSkipped()
    {
        // The map has 3 x 2 chunks of 64 units in a square of 4 x 4 chunks. One of them is a hole.
        Vector3 origin = new(64f, 3f, 128f);
        // The key counts chunks from the world origin. The map starts at chunk (1, 2), so hole (2,
        // 2) is the second chunk of its first row, and no request for tile (32, 0) is expected.
        BaseQuadTree tree = new([10, 70, 200], 4, 256f, TileSize, origin, null, 3, 2, [TerrainChunkKey.Encode(2, 2)], 5, 9);
        tree.UpdateVisibility(origin, unlimitedView, ignoreCamHeight: false);
        RVTRequest[] requests = tree.GatherRequestInfo().ToArray();
        Assert.Equal(
            [(0, 0), (64, 0), (0, 32), (32, 32), (64, 32)],
            requests.Select(r => (X(r), Z(r))).OrderBy(p => (p.Item2, p.Item1))
        );
        Assert.All(requests, r => Assert.Equal(2, r.mipLevel));
    }

    [Fact]
    public void PageHeightRangeMatchesSamples()
    {
        // Each row has 9 samples for 8 tiles of 4 units, and a border of one sample.
        const int RowLength = 10;
        DetailQuadTree tree = new(volume, 8, 32f, 9, 100f, 1);
        var samples = new ushort[RowLength * RowLength];
        for (int i = 0; i < samples.Length; i++)
            samples[i] = (ushort)(i % RowLength * 1000 + i / RowLength);
        tree.UpdateQuadTree(7, new(32f, 0f, 64f), new(0f, 5f, 0f), samples);
        Assert.Equal(7, tree.m_ChunkKey);
        // Tile (3, 2) of the chunk, whose first tile is tile (8, 16) of the map.
        AssertRange(4 * 1000 + 3, 4 * 1000 + 3, tree.GetHeightRange(11, 18, 0));
        // Because of the border, tile (3, 2) has sample (4, 3). At level 1 the page covers tiles 2
        // and 3 in both directions, so samples 3 and 4.
        AssertRange(3 * 1000 + 3, 4 * 1000 + 4, tree.GetHeightRange(11, 18, 1));
        AssertRange(1 * 1000 + 1, 8 * 1000 + 8, tree.GetHeightRange(11, 18, 3));
        // A page of level 5 is larger than the chunk and gives the range of the whole chunk.
        AssertRange(1 * 1000 + 1, 8 * 1000 + 8, tree.GetHeightRange(11, 18, 5));

        static void AssertRange(int lowest, int highest, Vector2 range)
        {
            Assert.Equal(5f + lowest * 100f / 65535f, range.x, 0.001f);
            // The upper end has a margin of 0.05.
            Assert.Equal(5.05f + highest * 100f / 65535f, range.y, 0.001f);
        }
    }

    [Fact]
    public void LeastRecentlyUsedTreeIsReused()
    {
        DetailQuadTreeCache cache = new(2, volume, 8, 32f, 9, 100f, 1);
        DetailQuadTree first = GetTree(1, 10);
        DetailQuadTree second = GetTree(2, 11);
        // Key 1 is now more recent than key 2, so key 3 takes over the second tree. At frame 15,
        // key 3 is the oldest and gives that tree back to key 2.
        cache.UpdateFrameCount(1, 12);
        Assert.Same(second, GetTree(3, 13));
        Assert.Same(first, GetTree(1, 14));
        Assert.Same(second, GetTree(2, 15));

        DetailQuadTree GetTree(int key, int frame)
        {
            DetailQuadTree tree = cache.GetQuadTree(key, frame);
            tree.UpdateQuadTree(key, default, default, null);
            return tree;
        }
    }

    /// <summary>
    /// An address holds the column in its low 12 bits and the row above them: 7 * 4096 + 5 is tile
    /// (5, 7).
    /// </summary>
    static int X(RVTRequest request) => (int)(request.vAddress & 0xFFF);

    static int Z(RVTRequest request) => (int)(request.vAddress >> 12);
}
