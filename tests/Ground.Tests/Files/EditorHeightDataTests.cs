using Engine;
using EngineTests;
using NimbraRenderer.RVT;

namespace GroundTests.Files;

public sealed class EditorHeightDataTests : EngineTest
{
    [Fact]
    public void IsTheSameAfterItHasBeenStored()
    {
        EditorHeightData made = new();
        made.Init();
        made.AddHeightData(3, 2, 1, [1, 2, 3, 4]);
        made.AddHeightData(0, 0, 0, [5, 6, 7, 8]);
        Assert.Throws<ArgumentException>(() => made.AddHeightData(1, 0, 0, [9]));
        made.FinalizeData();
        var stored = (EditorHeightData)AssetFormats.Load("heights.json", StoredFile.Write(made), typeof(EditorHeightData))!;
        Assert.Equal([1, 2, 3, 4], stored.GetData(3 + 2 * 1024 + 16384));
        Assert.Equal([5, 6, 7, 8], stored.GetData(0));
        Assert.Null(stored.GetData(1));
    }
}
