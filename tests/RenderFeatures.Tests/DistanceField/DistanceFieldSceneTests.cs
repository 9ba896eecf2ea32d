/*
 * Tests how GlobalSDFScene keeps the bricks of objects in BrickOffsetAtlasTable and how it
 * collects terrain data. Each added mesh gets one table entry per grid cell, with x changing
 * fastest, then y, then z. An entry that is not negative names a brick slot, -1 marks an empty
 * cell outside the object, and -2 an empty cell inside it. AddObject and CreateBricks only prepare
 * the input; the table changes when a test passes the object to AddSDFObject or RemoveSDFObject.
 */
using Engine;
using EngineTests;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.GlobalSDF;

namespace RenderFeaturesTests.DistanceField;

public class DistanceFieldSceneTests : EngineTest
{
    /// <summary>
    /// A slot packs two coordinates of 16 bits each, here 255 and 255. Slots are handed out from
    /// the end, so the second one is LastSlot - (1 &lt;&lt; 16), which lowers the upper coordinate
    /// to 254.
    /// </summary>
    const int LastSlot = 255 | 255 << 16;

    readonly GlobalSDFScene scene = new();

    [Fact]
    public void ObjectsWithSameMeshShareBricks()
    {
        var (mesh, bricks) = (new Mesh(), CreateBricks(new(1, 2, 1), [new(0, 0, 0), new(0, 1, 0)]));
        GlobalSDFObject first = AddObject(mesh, bricks);
        GlobalSDFObject second = AddObject(mesh, bricks);
        Assert.True(scene.AddSDFObject(first) && scene.AddSDFObject(second));
        Assert.Equal([LastSlot, LastSlot - (1 << 16)], scene.BrickOffsetAtlasTable);
        // The second object still uses the bricks, so both entries must remain until it is removed
        // as well.
        scene.RemoveSDFObject(first);
        Assert.Equal(2, scene.BrickOffsetAtlasTable.Count);
        scene.RemoveSDFObject(second);
        Assert.Empty(scene.BrickOffsetAtlasTable);
    }

    [Fact]
    public void FreedBrickSlotIsReused()
    {
        // Each object has its own mesh and a grid of three cells with a brick in the middle one.
        // Their entries therefore start at 0, 3 and 6.
        GlobalSDFObject[] objects =
        [
            .. Enumerable.Range(0, 3).Select(_ => AddObject(new(), CreateBricks(new(1, 1, 3), [new(0, 0, 1)]))),
        ];
        Assert.All(objects, shape => Assert.True(scene.AddSDFObject(shape)));
        scene.RemoveSDFObject(objects[1]);
        // Removing the entries of the middle object closes the gap, so the last object moves from
        // 6 to 3.
        Assert.Equal(3, objects[2].Bricks!.OffsetInTable);
        int freedOffset = LastSlot - (1 << 16);
        Assert.DoesNotContain(freedOffset, scene.BrickOffsetAtlasTable);
        Assert.True(scene.AddSDFObject(objects[1]));
        // The object returns at the end of the table, behind the six entries of the others. Its
        // brick is in cell 1 and gets the slot that was freed before.
        Assert.Equal(freedOffset, scene.BrickOffsetAtlasTable[6 + 1]);
    }

    [Fact]
    public void EmptyCellsStoreInsideOrOutside()
    {
        // The cells between the two bricks with surfaces are inside the object.
        GlobalSDFBrickAsset bricks = CreateBricks(new(1, 1, 6), [new(0, 0, 1), new(0, 0, 4)]);
        // The first 256 shorts belong to the brick at z = 1. Both voxels in each short become
        // 0x40, while the second brick keeps the value 0xFF for outside.
        Array.Fill(bricks.SerializeBrickData!.Datas!, (short)0x4040, 0, 256);
        GlobalSDFObject shape = AddObject(new() { bounds = new(default, Vector3.one) }, bricks);
        Assert.True(scene.AddSDFObject(shape));
        Assert.Equal([-1, LastSlot, -2, -2, LastSlot - (1 << 16), -1], scene.BrickOffsetAtlasTable);
    }

    /// <summary>Terrain data is collected even if the scene of the terrain is not the active one.</summary>
    [Fact]
    public void InactiveTerrainIsCapturedOnce()
    {
        OpenWorldRVT terrain = new SceneObject("Land").AddComponent<OpenWorldRVT>();
        (terrain.m_MapOrigin, terrain.m_MapChunkSize, terrain.m_MapSizeInChunks) = (
            new(-64f, 10f, 32f),
            new(32f, 50f),
            new(2, 1)
        );
        terrain.m_TileHeightInfo = [new(3f, 8f), new(2f, 7f)];
        terrain.sceneObject.SetActive(false);
        scene.CaptureAllTerrainDatas();
        scene.CaptureAllTerrainDatas();
        SDFTerrainData data = Assert.Single(scene.terrainDatas).Data;
        // Two chunks of 32 units along x and one along z give the extent of 64 by 32, relative to
        // the origin of the map. The heights combine both tiles: the lower minimum is 2 and the
        // higher maximum is 8. Assert.Single fails if the second capture adds the terrain again.
        Assert.Equal((terrain.m_MapOrigin, new(0f, 2f, 0f), new(64f, 8f, 32f)), (data.position, data.bound.min, data.bound.max));
    }

    /// <summary>
    /// The larger a mesh is, the less precise are the distances in its bricks. Cells in front of and behind the wall must still
    /// be classified as outside.
    /// </summary>
    [Fact]
    public void CellsAroundWallAreOutside()
    {
        var mesh = new Mesh { bounds = new(default, new(60f, 10f, 30f)) };
        for (float thickness = 3f; thickness < 8f; thickness += 0.3f)
        {
            Vector3 size = new(60f, 10f, thickness);
            // Shifts the wall to the edge of the mesh bounds, which reach from z = -15 to 15. With
            // a thickness of 3, it fills the range from -15 to -12.
            float DistanceAt(Vector3 position) =>
                ExactBricks.DistanceToBox(position + Vector3.forward * (15f - thickness / 2f), size);
            GlobalSDFObject wall = AddObject(mesh, ExactBricks.Create(mesh, DistanceAt));
            Assert.True(scene.AddSDFObject(wall));
            foreach (GlobalSDFMeshSDFGenerateTask brick in GlobalSDFMeshSDFGenerate.CreateTasks(mesh, 1f, out Vector3Int grid))
            {
                Vector3Int cell = brick.BrckIndex;
                // The index needs no offset for the object, because each wall is removed before
                // the next one is added and the table thus starts empty.
                int entry = scene.BrickOffsetAtlasTable[cell.x + grid.x * (cell.y + grid.y * cell.z)];
                if (entry < 0)
                    Assert.Equal(DistanceAt(brick.BrickPosition) < 0f ? -2 : -1, entry);
            }
            scene.RemoveSDFObject(wall);
        }
    }

    [Fact]
    public void InvalidBricksAreRejected()
    {
        // Bricks without data stand for an asset that is still loading.
        GlobalSDFBrickAsset loadingBricks = CreateBricks(new(1, 1, 1), [default]);
        loadingBricks.SerializeBrickData = null;
        loadingBricks.ResolutionScaleTmp = -1f;
        Assert.False(scene.AddSDFObject(AddObject(new(), loadingBricks)));
        GlobalSDFBrickAsset truncatedBricks = CreateBricks(new(1, 1, 1), [default]);
        truncatedBricks.SerializeBrickData!.Datas = new short[255];
        // The array holds one brick more than the 256 * 256 slots.
        GlobalSDFBrickAsset excessiveBricks = CreateBricks(new(1, 1, 1), new Vector3Int[256 * 256 + 1]);
        GlobalSDFBrickAsset bricksWithoutGrid = CreateBricks(new(-1, 1, 1), [default]);
        foreach (GlobalSDFBrickAsset asset in (GlobalSDFBrickAsset[])[truncatedBricks, excessiveBricks, bricksWithoutGrid])
        {
            GlobalSDFObject shape = AddObject(new(), asset);
            Assert.False(scene.AddSDFObject(shape));
            // Objects retry regularly, but the error is logged only once.
            Assert.False(scene.AddSDFObject(shape));
        }
        Assert.Equal(["Mesh is illegal", "Mesh is illegal"], [TakeProblem(), TakeProblem()]);
        Assert.Empty(scene.BrickOffsetAtlasTable);
        // All slots must still be available, so a rejected object must not keep any.
        Assert.NotNull(scene.GetValidBrickOffset(256 * 256));
    }

    /// <summary>
    /// Creates the components but does not register the object with the scene, which lets tests
    /// check the result of AddSDFObject themselves.
    /// </summary>
    static GlobalSDFObject AddObject(Mesh mesh, GlobalSDFBrickAsset bricks)
    {
        var sceneObject = new SceneObject("Thing");
        sceneObject.AddComponent<MeshFilter>().sharedMesh = mesh;
        GlobalSDFObject shape = sceneObject.AddComponent<GlobalSDFObject>();
        shape.SDFBrickAsset = bricks;
        return shape;
    }

    /// <summary>Creates bricks whose voxels all lie outside the mesh.</summary>
    static GlobalSDFBrickAsset CreateBricks(Vector3Int dimensions, Vector3Int[] brickIndices)
    {
        // A brick of 8 * 8 * 8 voxels takes 256 shorts, because each short holds two voxels.
        var voxels = new short[brickIndices.Length * 256];
        Array.Fill(voxels, unchecked((short)0xFFFF));
        return new()
        {
            Dimensions = dimensions,
            BrickIndex = [.. brickIndices],
            ResolutionScaleTmp = 1f,
            SerializeBrickData = new()
            {
                Dimensions = new(dimensions.x, dimensions.y, dimensions.z),
                Resolution = new(8, 8, 8),
                BricksCount = brickIndices.Length,
                Datas = voxels,
            },
        };
    }
}
