using System.Buffers.Binary;
using Engine;
using EngineTests.Rendering;
using NimbraRenderer;
using VoskEngine;

namespace GameTests.World;

/// <summary>Tests the fog of a map with 100 x 80 cells of 2 x 2 units. A corner of the map is at (-100, 40).</summary>
public sealed class FogTests : DrawingTest
{
    const int Across = 100;
    const int Along = 80;
    const int Full = 60;

    readonly FogTextureData fog = new();

    public FogTests() => Begin();

    public override void Dispose()
    {
        fog.Release();
        base.Dispose();
    }

    void Begin(Action<byte[]>? lockSome = null)
    {
        var (cells, least) = (new byte[Across * Along], new byte[Across * Along]);
        Array.Fill(cells, (byte)Full);
        lockSome?.Invoke(least);
        fog.InitFogData(Full, -100f, 40f, 2f * Across, 2f * Along, Across, Along, 0.6f, cells, least);
    }

    static int Cell(int x, int z) => x + z * Across;

    byte FogIn(int x, int z) => fog.GetTexture()!.GetRawTextureData()[Cell(x, z)];

    static Vector3 Place(int x, int z) => new(-100f + 2f * x + 1f, 7f, 40f + 2f * z + 1f);

    /// <summary>Encodes fogs or regions in the format that scripts use.</summary>
    static byte[] Cells(params (int Id, int[] Cells)[][] groups)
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
    public void WhoeverSeesAPlaceClearsTheFogAroundIt()
    {
        Begin(least => least[Cell(51, 40)] = 25);
        // The corner of cell (50, 40).
        fog.UpdatePosition(0f, 120f, 10f);
        Assert.Equal([0, 0, 26, Full], [FogIn(50, 40), FogIn(53, 40), FogIn(54, 40), FogIn(56, 40)]);
        Assert.Equal(25, FogIn(51, 40));
        // The second radius is smaller, and cleared cells stay clear.
        fog.UpdatePosition(0f, 120f, 2f);
        Assert.Equal([0, 26], [FogIn(53, 40), FogIn(46, 40)]);
        Assert.False(fog.HasFog(Place(54, 40), 27));
        Assert.True(fog.HasFog(Place(54, 40), 26));
        Assert.False(fog.HasFog(Place(54, 40), 0));
        Assert.True(fog.HasFog(Place(56, 40), 0));
    }

    [Theory]
    [InlineData(-1, 10)]
    [InlineData(Across, 10)]
    [InlineData(10, -1)]
    [InlineData(10, Along)]
    [InlineData(1_000_000_000, 10)]
    public void BeyondTheMapAllIsFog(int x, int z)
    {
        fog.OpenFogByPosition(Place(50, 40), 1000f);
        Assert.False(fog.HasFog(Place(10, 10), 1));
        Assert.True(fog.HasFog(Place(x, z), 0));
        Assert.False(fog.IsRegionFogOpen(Place(x, z)));
        Begin();
        fog.OpenFogByPosition(Place(x, z), 0.5f);
        Assert.DoesNotContain(fog.GetTexture()!.GetRawTextureData(), cell => cell != Full);
    }

    [Fact]
    public void ThePictureShowsTheFogAroundThePlaceThatWasSeenLast()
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
        Assert.Equal((-228f, -88f, 28f, 168f), (minX, minZ, maxX, maxZ));
        byte[] shown = window.GetRawTextureData();
        // The first cell of the map, its neighbors, and cells outside of the map.
        Assert.Equal([0, 0, 0], [shown[64 + 64 * 128], shown[65 + 64 * 128], shown[64 + 65 * 128]]);
        Assert.Equal([Full, Full, Full], [shown[63 + 64 * 128], shown[64 + 63 * 128], shown[63 + 65 * 128]]);
        fog.EnableFog(false);
        Assert.Null(fog.GetTexture64(out _, out _, out _, out _));
        fog.EnableFog(true);
        fog.UpdatePosition(0f, 120f, 1000f);
        Assert.Null(fog.GetTexture64(out _, out _, out _, out _));
    }

    [Fact]
    public void DynamicFogIsUnlockedOrOpenedByItsNumber()
    {
        int[] cells = [Cell(50, 40), Cell(51, 40), -1, int.MaxValue];
        Begin(least => (least[cells[0]], least[cells[1]]) = (Full, Full));
        byte[] data = Cells([(7, cells), (8, [Cell(0, 0)])]);
        fog.InitFogDynamicData(data, data.Length);
        fog.UpdatePosition(0f, 120f, 5f);
        Assert.Equal(Full, FogIn(51, 40));
        fog.UnlockFog(9);
        fog.UnlockFog(7);
        Assert.Equal(Full, FogIn(51, 40));
        fog.UpdatePosition(0f, 120f, 5f);
        Assert.Equal(0, FogIn(51, 40));
        fog.OpenFogById(8);
        Assert.Equal([0, Full], [FogIn(0, 0), FogIn(1, 0)]);
        // The data is shorter than its cell count requires.
        Assert.Throws<InvalidDataException>(() => fog.InitFogDynamicData(Cells([(7, cells)])[..12], 12));
        fog.OpenFogById(8);
    }

    [Fact]
    public void RegionsOpenWithSoftEdges()
    {
        int[] region =
        [
            .. Enumerable.Range(0, Across * Along).Where(cell => cell % Across is >= 40 and < 70 && cell / Across < 50),
        ];
        byte[] data = Cells([], [(3, region)]);
        fog.InitFogDynamicData(data, data.Length);
        byte[] before = fog.GetRegionTexture()!.GetRawTextureData();
        fog.StartOpenRegionFog(3);
        byte[] opening = fog.GetRegionTexture()!.GetRawTextureData();
        fog.EndOpenRegionFog(3);
        byte[] open = fog.GetRegionTexture()!.GetRawTextureData();
        Assert.True(fog.IsRegionFogOpen(Place(40, 0)));
        Assert.False(fog.IsRegionFogOpen(Place(39, 0)));

        var cells = new byte[Across * Along];
        Array.Fill(cells, (byte)Full);
        foreach (int cell in region)
            cells[cell] = 0;
        for (int i = 0; i < open.Length; i++)
        {
            Assert.Equal(MeanAround(cells, i % Across, i / Across), open[i]);
            Assert.Equal(open[i] == before[i] ? open[i] : open[i] + before[i] + 70, opening[i]);
        }
        Begin();
        fog.OpenRegionFog(3);
        Assert.Equal(open, fog.GetRegionTexture()!.GetRawTextureData());
    }

    /// <summary>Returns the mean of 20 x 20 cells. Cells near the edges of the map count as 63.</summary>
    static byte MeanAround(byte[] cells, int x, int z)
    {
        int sum = 0;
        for (int iz = z - 10; iz < z + 10; iz++)
        for (int ix = x - 10; ix < x + 10; ix++)
            sum += ix is >= 10 and < Across - 10 && iz is >= 10 and < Along - 10 ? cells[Cell(ix, iz)] : 63;
        return (byte)Math.Round(sum / 400.0);
    }

    [Fact]
    public void AUnitIsFollowedOnePlaceATick()
    {
        SandboxFogComponent unit = new SceneObject("unit").AddComponent<SandboxFogComponent>();
        (unit.radius, unit.distanceThreshold, unit.cacheCountThreshold, unit.fogTextureData) = (3f, 5f, 100f, fog);
        Walk(1, 10, 10);
        Walk(1, 12, 10);
        Walk(1, 14, 10);
        // The first position is far from the origin and is processed. The next two are close to it and are queued.
        Assert.Equal([0, Full, Full], [FogIn(10, 10), FogIn(12, 10), FogIn(14, 10)]);
        unit.UpdateFogImmediate();
        Walk(1, 14, 10);
        Assert.Equal([0, Full], [FogIn(12, 10), FogIn(14, 10)]);
        Walk(1, 14, 10);
        Assert.Equal(0, FogIn(14, 10));

        void Walk(int ticks, int x, int z)
        {
            unit.transform.position = Place(x, z);
            for (int i = 0; i < ticks; i++)
                Frame.Run(0.0625);
        }
    }

    [Fact]
    public void AnotherMapHasItsOwnFog()
    {
        SandboxFogComponent unit = new SceneObject("unit").AddComponent<SandboxFogComponent>();
        (unit.radius, unit.distanceThreshold, unit.cacheCountThreshold, unit.fogTextureData) = (3f, 5f, 100f, new());
        unit.transform.position = Place(10, 10);
        unit.UpdateFogImmediate();
        unit.fogTextureData = fog;
        unit.transform.position = Place(50, 40);
        Frame.Run(0.0625);
        Frame.Run(0.0625);
        Assert.Equal([Full, 0], [FogIn(10, 10), FogIn(50, 40)]);

        fog.SetGetTextureDelegate();
        new FogTextureData().Release();
        Assert.NotNull(NBRPRenderConfigSetting.SetFogTexture);
    }

    [Fact]
    public void BeforeItIsSetUpThereIsNoFog()
    {
        var none = new FogTextureData();
        none.UpdatePosition(0f, 0f, 5f);
        none.OpenRegionFog(1);
        none.EndOpenRegionFog(1);
        Assert.False(none.HasFog(default, 0) || none.IsRegionFogOpen(default));
        Assert.Null(none.GetTexture());
        Assert.Throws<ArgumentException>(() => none.InitFogData(Full, 0f, 0f, 10f, 10f, 4, 4, 0.6f, new byte[15], new byte[16]));
    }
}
