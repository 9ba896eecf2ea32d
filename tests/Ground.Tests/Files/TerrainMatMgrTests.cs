/*
 * Checks which terrain materials TerrainMatMgr keeps, destroys and reloads, with
 * GeneratedTerrainFiles in place of the disk. Files are read by loading threads, while materials
 * appear as frames run, so WaitForMaterial repeats a request until it succeeds. Positions are
 * given in tiles, and 16 tiles per side share the material of one chunk. Each request raises
 * updateNumber, from which the order of use follows.
 */
using System.Text;
using Engine;
using EngineTests.Rendering;
using NimbraRenderer.RVT;
using Tests;

namespace GroundTests.Files;

public sealed class TerrainMatMgrTests : DrawingTest
{
    const int TilesPerChunk = 16;

    readonly GeneratedTerrainFiles files = new();
    readonly TerrainMatMgr materials;
    int updateNumber;

    public TerrainMatMgrTests()
    {
        GeneratedTerrainFiles.Prepare();
        materials = new("materials/", "Land", TilesPerChunk) { ReadFile = files.Open };
    }

    public override void Dispose()
    {
        materials.Dispose();
        base.Dispose();
    }

    /// <summary>At most 64 materials are loaded at the same time.</summary>
    [Fact]
    public void LeastRecentlyUsedMaterialIsDestroyed()
    {
        // Position (37, 9) lies in chunk (37 / 16, 9 / 16) = (2, 0), which explains the file name
        // below.
        Material first = WaitForMaterial(37, 9).GetMaterial()!;
        Assert.Equal("Land_mip0_2_0", files.ReadFiles.Single());
        List<Material> loadedMaterials = [first];
        // Adds chunks 3 to 65, which makes 64 materials with the first one and reaches the limit.
        for (int x = 3; x < 66; x++)
            loadedMaterials.Add(WaitForMaterial(x * TilesPerChunk, 0).GetMaterial()!);
        Assert.All(loadedMaterials, material => Assert.True(material.Exists()));
        // Position (32, 15) is in chunk (2, 0) too. Using it again leaves chunk 3, at index 1 of
        // the list, as the least recently used one.
        Assert.Same(first, WaitForMaterial(32, 15).GetMaterial());

        WaitForMaterial(0, 5 * TilesPerChunk);
        // The destroyed material may exist until a later frame, so the test waits instead of
        // checking at once.
        RunFramesUntil(() => !loadedMaterials[1].Exists());
        Assert.Equal(63, loadedMaterials.Count(material => material.Exists()));
        Material reloaded = WaitForMaterial(3 * TilesPerChunk, 0).GetMaterial()!;
        Assert.True(reloaded.Exists());
        Assert.NotSame(loadedMaterials[1], reloaded);
    }

    [Fact]
    public void ReloadedChunkHasNewTextures()
    {
        const string TexturePath = "RVTRelease/Material/Rocks.texture";
        const string MaterialJson = """{"Engine.Material":{"shader":"shaders/Copy.shader","values":{"_MainTex":"PICTURE"}}}""";
        // The material refers to the texture by its path in the same bundle, so both loads of this
        // chunk use the same path but must create separate textures.
        files.Replacements["Land_mip0_0_0"] = BundleFile.Write([
            ("RVTRelease/Material/Land_mip0_0_0.mat", Encoding.UTF8.GetBytes(MaterialJson.Replace("PICTURE", TexturePath))),
            (TexturePath, StoredFile.Write(new Texture2D(1, 1))),
        ]);
        // Chunk 1 is loaded before chunk 0, so chunks 64 and 65 later push out first 1 and then 0.
        // The request for chunk 0 after them must read its file again.
        WaitForMaterial(TilesPerChunk, 0);
        Texture firstTexture = WaitForMaterial(0, 0).GetMaterial()!.GetTexture("_MainTex")!;
        for (int x = 2; x < 64; x++)
            WaitForMaterial(x * TilesPerChunk, 0);
        // Clears the report of files loaded so far, which would otherwise end the first wait in
        // the loop too early.
        materials.CheckForNewFiles();
        // No frame runs until all three files have been read. The last one is then created first.
        foreach (int x in (int[])[64, 65, 0])
        {
            materials.GetTerrainMat(x * TilesPerChunk, 0, ++updateNumber);
            Waiting.Until(materials.CheckForNewFiles, () => { });
        }
        Texture reloadedTexture = WaitForMaterial(0, 0).GetMaterial()!.GetTexture("_MainTex")!;
        // The old texture must go without taking along the new one, which came from the same path.
        RunFramesUntil(() => !firstTexture.Exists());
        Assert.True(reloadedTexture.Exists());
    }

    [Fact]
    public void BundleWithoutMaterialIsLoggedOnce()
    {
        files.Replacements["Land_mip0_1_0"] = BundleFile.Write([("Land_mip0_1_0.txt", [1, 2, 3])]);
        Assert.Null(materials.GetTerrainMat(TilesPerChunk, 0, ++updateNumber));
        // Waits for another chunk, which shows that loading goes on after the failure and gives
        // the failed file time to be processed.
        RunFramesUntil(() => materials.GetTerrainMat(2 * TilesPerChunk, 0, ++updateNumber) is not null);
        Assert.Null(materials.GetTerrainMat(TilesPerChunk, 0, ++updateNumber));
        Assert.Equal("Cannot load the terrain file materials/Land_mip0_1_0.ab: the material is incomplete", TakeProblem());
    }

    MatFileData WaitForMaterial(int x, int z)
    {
        MatFileData? material = null;
        RunFramesUntil(() => (material = materials.GetTerrainMat(x, z, ++updateNumber)) is not null);
        return material!;
    }
}
