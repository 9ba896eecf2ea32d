/*
 * Tests FogTextureData, which stores one fog byte per map cell, and SandboxFogComponent, which
 * clears fog around a moving unit. Every test starts with a map in full fog, clears parts by
 * position, ID or region, and reads the result from the texture bytes or from HasFog. Cells are
 * numbered row by row, and the helpers convert between cell coordinates, indices and world
 * positions. The fog can be published to the renderer through a static delegate, so Dispose
 * releases it after each test.
 */
using System.Buffers.Binary;
using Engine;
using EngineTests.Rendering;
using NimbraRenderer;
using VoskEngine;

namespace GameTests.World;

/// <summary>Tests the fog of a map with 100 x 80 cells of 2 x 2 units. A corner of the map is at (-100, 40).</summary>
public sealed class FogTests : DrawingTest
{
    const int CellsX = 100;
    const int CellsZ = 80;
    const int FullFog = 60;

    readonly FogTextureData fog = new();

    public FogTests() => InitializeFog();

    public override void Dispose()
    {
        fog.Release();
        base.Dispose();
    }

    /// <summary>
    /// Puts the whole map back into full fog. The minimums are a lower limit for each cell, and
    /// clearing by position cannot go below it. With zeros, cells can be cleared completely.
    /// </summary>
    void InitializeFog(Action<byte[]>? setMinimums = null)
    {
        var (cells, minimums) = (new byte[CellsX * CellsZ], new byte[CellsX * CellsZ]);
        Array.Fill(cells, (byte)FullFog);
        setMinimums?.Invoke(minimums);
        fog.InitFogData(FullFog, -100f, 40f, 2f * CellsX, 2f * CellsZ, CellsX, CellsZ, 0.6f, cells, minimums);
    }

    static int CellIndex(int x, int z) => x + z * CellsX;

    byte FogAt(int x, int z) => fog.GetTexture()!.GetRawTextureData()[CellIndex(x, z)];

    /// <summary>
    /// For example, cell (50, 40) has its centre at x = -100 + 100 + 1 = 1 and z = 40 + 80 + 1 =
    /// 121.
    /// </summary>
    static Vector3 CellCenter(int x, int z) => new(-100f + 2f * x + 1f, 7f, 40f + 2f * z + 1f);

    /// <summary>Encodes fogs or regions in the format that scripts use.</summary>
    static byte[] EncodeGroups(params (int Id, int[] Cells)[][] groups)
    {
        int[] numbers =
        [
            .. groups.SelectMany(fogs =>
                (int[])[fogs.Length, .. fogs.SelectMany(fog => (int[])[fog.Id, fog.Cells.Length, .. fog.Cells])]
            ),
        ];
        var data = new byte[numbers.Length * 4];
        for (int i = 0; i < numbers.Length; i++)
            BinaryPrimitives.WriteInt32LittleEndian(data.AsSpan(i * 4), numbers[i]);
        return data;
    }

    [Fact]
    public void UnitPositionClearsSurroundingFog()
    {
        InitializeFog(minimums => minimums[CellIndex(51, 40)] = 25);
        // The corner of cell (50, 40).
        fog.UpdatePosition(0f, 120f, 10f);
        // Radius 10 is 5 cells, and the inner 0.6 of it, 3 cells, is cleared fully. Beyond that,
        // fog grows with the squared distance: at 4 cells it is (16 - 9) / (25 - 9) * 60 = 26.25,
        // stored as 26. Six cells away nothing changes.
        Assert.Equal([0, 0, 26, FullFog], [FogAt(50, 40), FogAt(53, 40), FogAt(54, 40), FogAt(56, 40)]);
        // This cell is next to the unit but stops at its minimum.
        Assert.Equal(25, FogAt(51, 40));
        // The second radius is smaller, and cleared cells stay clear.
        fog.UpdatePosition(0f, 120f, 2f);
        Assert.Equal([0, 26], [FogAt(53, 40), FogAt(46, 40)]);
        // The fog here is 26, and HasFog is true once the fog reaches the given threshold. A
        // threshold of 0 asks for full fog instead, so 26 is not enough but 60 is.
        Assert.False(fog.HasFog(CellCenter(54, 40), 27));
        Assert.True(fog.HasFog(CellCenter(54, 40), 26));
        Assert.False(fog.HasFog(CellCenter(54, 40), 0));
        Assert.True(fog.HasFog(CellCenter(56, 40), 0));
    }

    [Theory]
    [InlineData(-1, 10)]
    [InlineData(CellsX, 10)]
    [InlineData(10, -1)]
    [InlineData(10, CellsZ)]
    [InlineData(1_000_000_000, 10)]
    public void PositionsOutsideMapAreFoggy(int x, int z)
    {
        // This radius clears the whole map, so fog reported below can only come from the position
        // being outside.
        fog.OpenFogByPosition(CellCenter(50, 40), 1000f);
        Assert.False(fog.HasFog(CellCenter(10, 10), 1));
        Assert.True(fog.HasFog(CellCenter(x, z), 0));
        Assert.False(fog.IsRegionFogOpen(CellCenter(x, z)));
        InitializeFog();
        // An index computed without a range check would land in another row: cell (-1, 10) would
        // become 999, which is cell (99, 9).
        fog.OpenFogByPosition(CellCenter(x, z), 0.5f);
        Assert.DoesNotContain(fog.GetTexture()!.GetRawTextureData(), cell => cell != FullFog);
    }

    [Fact]
    public void FogTextureIsCenteredAtLastPosition()
    {
        Assert.Null(fog.GetTexture64(out _, out _, out _, out _));
        fog.SetGetTextureDelegate();
        fog.UpdatePosition(-100f, 40f, 9f);
        Texture2D window = NBRPRenderConfigSetting.SetFogTexture!(
            out float minX,
            out float minZ,
            out float maxX,
            out float maxZ
        )!;
        // The window has 128 x 128 pixels of 2 units, so it reaches 128 units from the position
        // (-100, 40) in each direction. Map cell (0, 0) is therefore at pixel (64, 64).
        Assert.Equal((-228f, -88f, 28f, 168f), (minX, minZ, maxX, maxZ));
        byte[] pixels = window.GetRawTextureData();
        // The first cell of the map, its neighbors, and cells outside of the map.
        Assert.Equal([0, 0, 0], [pixels[64 + 64 * 128], pixels[65 + 64 * 128], pixels[64 + 65 * 128]]);
        Assert.Equal([FullFog, FullFog, FullFog], [pixels[63 + 64 * 128], pixels[64 + 63 * 128], pixels[63 + 65 * 128]]);
        fog.EnableFog(false);
        Assert.Null(fog.GetTexture64(out _, out _, out _, out _));
        fog.EnableFog(true);
        // The whole map is now clear, and no window texture is returned.
        fog.UpdatePosition(0f, 120f, 1000f);
        Assert.Null(fog.GetTexture64(out _, out _, out _, out _));
    }

    [Fact]
    public void DynamicFogIsUnlockedOrOpenedById()
    {
        // The last two indices are outside the map and must be skipped.
        int[] cells = [CellIndex(50, 40), CellIndex(51, 40), -1, int.MaxValue];
        InitializeFog(minimums => (minimums[cells[0]], minimums[cells[1]]) = (FullFog, FullFog));
        byte[] data = EncodeGroups([(7, cells), (8, [CellIndex(0, 0)])]);
        fog.InitFogDynamicData(data, data.Length);
        fog.UpdatePosition(0f, 120f, 5f);
        Assert.Equal(FullFog, FogAt(51, 40));
        // No fog has the ID 9, so this call has no effect. Unlocking fog 7 only lifts the minimum
        // of its cells, and they clear at the next position update.
        fog.UnlockFog(9);
        fog.UnlockFog(7);
        Assert.Equal(FullFog, FogAt(51, 40));
        fog.UpdatePosition(0f, 120f, 5f);
        Assert.Equal(0, FogAt(51, 40));
        // Opening by ID clears the listed cells at once, without a unit nearby.
        fog.OpenFogById(8);
        Assert.Equal([0, FullFog], [FogAt(0, 0), FogAt(1, 0)]);
        // The data is shorter than its cell count requires.
        Assert.Throws<InvalidDataException>(() => fog.InitFogDynamicData(EncodeGroups([(7, cells)])[..12], 12));
        // After the failed load, opening a fog by ID must still not throw.
        fog.OpenFogById(8);
    }

    [Fact]
    public void OpenedRegionHasBlurredEdges()
    {
        // The region covers columns 40 to 69 and rows 0 to 49.
        int[] region =
        [
            .. Enumerable.Range(0, CellsX * CellsZ).Where(cell => cell % CellsX is >= 40 and < 70 && cell / CellsX < 50),
        ];
        byte[] data = EncodeGroups([], [(3, region)]);
        fog.InitFogDynamicData(data, data.Length);
        byte[] closedPixels = fog.GetRegionTexture()!.GetRawTextureData();
        fog.StartOpenRegionFog(3);
        byte[] openingPixels = fog.GetRegionTexture()!.GetRawTextureData();
        fog.EndOpenRegionFog(3);
        byte[] openPixels = fog.GetRegionTexture()!.GetRawTextureData();
        // Whether a region is open is decided per cell and does not follow the blurred edge.
        Assert.True(fog.IsRegionFogOpen(CellCenter(40, 0)));
        Assert.False(fog.IsRegionFogOpen(CellCenter(39, 0)));

        var cells = new byte[CellsX * CellsZ];
        Array.Fill(cells, (byte)FullFog);
        foreach (int cell in region)
            cells[cell] = 0;
        for (int i = 0; i < openPixels.Length; i++)
        {
            Assert.Equal(AverageFog(cells, i % CellsX, i / CellsX), openPixels[i]);
            // While the region opens, a changed pixel holds both states plus 70. Deep inside the
            // region the open value is 0 and the closed value is 60, which gives 130. The averages
            // do not exceed 63, so such a sum is always above a plain value.
            Assert.Equal(
                openPixels[i] == closedPixels[i] ? openPixels[i] : openPixels[i] + closedPixels[i] + 70,
                openingPixels[i]
            );
        }
        InitializeFog();
        // Region data outlives a new InitFogData call, and opening in one step gives the same
        // picture as start and end.
        fog.OpenRegionFog(3);
        Assert.Equal(openPixels, fog.GetRegionTexture()!.GetRawTextureData());
    }

    /// <summary>Returns the mean of 20 x 20 cells. Cells near the edges of the map count as 63.</summary>
    static byte AverageFog(byte[] cells, int x, int z)
    {
        int sum = 0;
        for (int iz = z - 10; iz < z + 10; iz++)
        for (int ix = x - 10; ix < x + 10; ix++)
            sum += ix is >= 10 and < CellsX - 10 && iz is >= 10 and < CellsZ - 10 ? cells[CellIndex(ix, iz)] : 63;
        return (byte)Math.Round(sum / 400.0);
    }

    [Fact]
    public void OneUnitPositionIsProcessedPerTick()
    {
        // Radius 3 is 1.5 cells, so clearing around one position does not touch the next one, two
        // cells away. The step of 4 units is below the distance threshold of 5.
        SandboxFogComponent unit = new SceneObject("unit").AddComponent<SandboxFogComponent>();
        (unit.radius, unit.distanceThreshold, unit.cacheCountThreshold, unit.fogTextureData) = (3f, 5f, 100f, fog);
        MoveUnit(1, 10, 10);
        MoveUnit(1, 12, 10);
        MoveUnit(1, 14, 10);
        // The first position is far from the origin and is processed. The next two are close to it and are queued.
        Assert.Equal([0, FullFog, FullFog], [FogAt(10, 10), FogAt(12, 10), FogAt(14, 10)]);
        unit.UpdateFogImmediate();
        MoveUnit(1, 14, 10);
        Assert.Equal([0, FullFog], [FogAt(12, 10), FogAt(14, 10)]);
        MoveUnit(1, 14, 10);
        // The third position needs one more tick than the second.
        Assert.Equal(0, FogAt(14, 10));

        void MoveUnit(int ticks, int x, int z)
        {
            unit.transform.position = CellCenter(x, z);
            for (int i = 0; i < ticks; i++)
                Frame.Run(0.0625);
        }
    }

    [Fact]
    public void MapsHaveSeparateFog()
    {
        SandboxFogComponent unit = new SceneObject("unit").AddComponent<SandboxFogComponent>();
        (unit.radius, unit.distanceThreshold, unit.cacheCountThreshold, unit.fogTextureData) = (3f, 5f, 100f, new());
        unit.transform.position = CellCenter(10, 10);
        unit.UpdateFogImmediate();
        // The unit moves to another map. Its position on the old map must not clear any fog on the
        // new one.
        unit.fogTextureData = fog;
        unit.transform.position = CellCenter(50, 40);
        Frame.Run(0.0625);
        Frame.Run(0.0625);
        Assert.Equal([FullFog, 0], [FogAt(10, 10), FogAt(50, 40)]);

        fog.SetGetTextureDelegate();
        // Releasing another instance must not remove the delegate of the registered fog.
        new FogTextureData().Release();
        Assert.NotNull(NBRPRenderConfigSetting.SetFogTexture);
    }

    [Fact]
    public void UninitializedFogIsEmpty()
    {
        var uninitializedFog = new FogTextureData();
        uninitializedFog.UpdatePosition(0f, 0f, 5f);
        uninitializedFog.OpenRegionFog(1);
        uninitializedFog.EndOpenRegionFog(1);
        // Without a map no position is foggy, unlike a position outside an initialized map.
        Assert.False(uninitializedFog.HasFog(default, 0) || uninitializedFog.IsRegionFogOpen(default));
        Assert.Null(uninitializedFog.GetTexture());
        // A map of 4 x 4 cells needs 16 bytes in both arrays, and the first has only 15.
        Assert.Throws<ArgumentException>(() =>
            uninitializedFog.InitFogData(FullFog, 0f, 0f, 10f, 10f, 4, 4, 0.6f, new byte[15], new byte[16])
        );
    }
}
