/*
 * Stores height arrays under a key made of three coordinates, writes the finished asset and loads
 * it again, to check that the heights survive and that an array of another length is rejected.
 */
using Engine;
using EngineTests;
using NimbraRenderer.RVT;

namespace GroundTests.Files;

public sealed class EditorHeightDataTests : EngineTest
{
    [Fact]
    public void HeightDataRoundTrips()
    {
        EditorHeightData data = new();
        data.Init();
        data.AddHeightData(3, 2, 1, [1, 2, 3, 4]);
        data.AddHeightData(0, 0, 0, [5, 6, 7, 8]);
        Assert.Throws<ArgumentException>(() => data.AddHeightData(1, 0, 0, [9]));
        data.FinalizeData();
        var reloaded = (EditorHeightData)AssetFormats.Load("heights.json", StoredFile.Write(data), typeof(EditorHeightData))!;
        // The coordinates (3, 2, 1) give the key 3 + 2 * 1024 + 1 * 16384 = 18435.
        Assert.Equal([1, 2, 3, 4], reloaded.GetData(3 + 2 * 1024 + 16384));
        Assert.Equal([5, 6, 7, 8], reloaded.GetData(0));
        Assert.Null(reloaded.GetData(1));
    }
}
