using System.Text;
using Engine;
using EngineTests.Rendering;
using NimbraRenderer.RVT;
using Tests;

namespace GroundTests.Files;

public sealed class TerrainMatMgrTests : DrawingTest
{
    const int Tiles = 16;

    readonly MadeLand land = new();
    readonly TerrainMatMgr materials;
    int pass;

    public TerrainMatMgrTests()
    {
        MadeLand.Prepare();
        materials = new("materials/", "Land", Tiles) { Open = land.Open };
    }

    public override void Dispose()
    {
        materials.Dispose();
        base.Dispose();
    }

    /// <summary>At most 64 materials are loaded at the same time.</summary>
    [Fact]
    public void AMaterialGoesWhenItsPlaceIsNeeded()
    {
        Material first = Await(37, 9).GetMaterial()!;
        Assert.Equal("Land_mip0_2_0", land.Read.Single());
        List<Material> all = [first];
        for (int x = 3; x < 66; x++)
            all.Add(Await(x * Tiles, 0).GetMaterial()!);
        Assert.All(all, material => Assert.True(material.Exists()));
        Assert.Same(first, Await(32, 15).GetMaterial());

        Await(0, 5 * Tiles);
        FramesUntil(() => !all[1].Exists());
        Assert.Equal(63, all.Count(material => material.Exists()));
        Material again = Await(3 * Tiles, 0).GetMaterial()!;
        Assert.True(again.Exists());
        Assert.NotSame(all[1], again);
    }

    [Fact]
    public void AChunkThatIsSoonNeededAgainHasPicturesOfItsOwn()
    {
        const string Picture = "RVTRelease/Material/Rocks.texture";
        const string Look = """{"Engine.Material":{"shader":"shaders/Copy.shader","values":{"_MainTex":"PICTURE"}}}""";
        land.Odd["Land_mip0_0_0"] = BundleFile.Write([
            ("RVTRelease/Material/Land_mip0_0_0.mat", Encoding.UTF8.GetBytes(Look.Replace("PICTURE", Picture))),
            (Picture, StoredFile.Write(new Texture2D(1, 1))),
        ]);
        Await(Tiles, 0);
        Texture former = Await(0, 0).GetMaterial()!.GetTexture("_MainTex")!;
        for (int x = 2; x < 64; x++)
            Await(x * Tiles, 0);
        materials.TakeNews();
        // No frame runs until all three files have been read. The last one is then created first.
        foreach (int x in (int[])[64, 65, 0])
        {
            materials.GetTerrainMat(x * Tiles, 0, ++pass);
            Waiting.Until(materials.TakeNews, () => { });
        }
        Texture again = Await(0, 0).GetMaterial()!.GetTexture("_MainTex")!;
        FramesUntil(() => !former.Exists());
        Assert.True(again.Exists());
    }

    [Fact]
    public void ABundleWithoutMaterialIsToldOfOnce()
    {
        land.Odd["Land_mip0_1_0"] = BundleFile.Write([("Land_mip0_1_0.txt", [1, 2, 3])]);
        Assert.Null(materials.GetTerrainMat(Tiles, 0, ++pass));
        FramesUntil(() => materials.GetTerrainMat(2 * Tiles, 0, ++pass) is not null);
        Assert.Null(materials.GetTerrainMat(Tiles, 0, ++pass));
        Assert.Equal("materials/Land_mip0_1_0.ab cannot be used for the ground: the material is incomplete", TakeProblem());
    }

    MatFileData Await(int x, int z)
    {
        MatFileData? found = null;
        FramesUntil(() => (found = materials.GetTerrainMat(x, z, ++pass)) is not null);
        return found!;
    }
}
