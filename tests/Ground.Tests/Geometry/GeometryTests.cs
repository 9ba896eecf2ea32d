/*
 * Checks the geometry behind terrain painting: overlap of rotated rectangles, packing of
 * coordinates into integers, and the area and movement of scene items. The first two are pure
 * calculations with known results. The item tests build small scenes and pass their objects to
 * ItemRenderInfo.Create, which takes a snapshot whose HasMoved later compares the item with its
 * earlier place, relative to the world or to a given terrain transform.
 */
using Engine;
using EngineTests;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;
using Math = NimbraRenderer.RVT.Math;

namespace GroundTests;

public sealed class GeometryTests : EngineTest
{
    [Theory]
    [InlineData(10f, 0f, 0f, false)] // they share an edge
    [InlineData(9.9f, 0f, 0f, true)]
    [InlineData(8.5f, 3.9f, 0f, true)]
    [InlineData(7.1f, 0f, 90f, false)] // rotated by 90 degrees, the rectangle is 4 wide
    [InlineData(7.1f, 0f, 60f, true)]
    [InlineData(8.5f, 6f, 45f, false)] // the bounding boxes overlap, but not the rectangles
    public void OverlapDetectsRotatedRectangles(float x, float y, float degrees, bool expected)
    {
        OBB fixedRectangle = new(new(3f, 4f), new(10f, 4f), 0f);
        // The first vector is the center, and the half sizes are 5 and 2. At 90 degrees the
        // rectangles reach 5 + 2 = 7 along x, just less than the offset of 7.1. At 60 degrees they
        // reach about 5 + 4.2 and overlap.
        OBB movedRectangle = new(new(3f + x, 4f + y), new(10f, 4f), degrees * Mathf.Deg2Rad);
        Assert.Equal(expected, Math.isOBBOverlap(fixedRectangle, movedRectangle));
        // The result must not depend on which rectangle comes first.
        Assert.Equal(expected, Math.isOBBOverlap(movedRectangle, fixedRectangle));
    }

    [Fact]
    public void EncodedCoordinatesRoundTrip()
    {
        // The second code fills the odd bits with the complement of the number, so decoding must
        // ignore them to return i.
        for (uint i = 0; i < 65536; i += 7)
            Assert.Equal(i, Math.ReverseMortonCode2(Math.MortonCode2(i) | Math.MortonCode2(~i) << 1));
        // The 16 set bits move to the even positions, with a zero above each.
        Assert.Equal(0x55555555u, Math.MortonCode2(0xFFFF));
        // Each coordinate is shifted by 512 to make it non-negative, and z counts in steps of
        // 1024. For (-3, 200) this gives 509 + 712 * 1024 = 729597.
        foreach (var (x, z, key) in ((int, int, int)[])[(-512, -512, 0), (0, 0, 524800), (511, 511, 1048575), (-3, 200, 729597)])
        {
            Assert.Equal(key, TerrainChunkKey.Encode(x, z));
            TerrainChunkKey.Decode(key, out int decodedX, out int decodedZ);
            Assert.Equal((x, z), (decodedX, decodedZ));
        }
    }

    /// <summary>The covered area rotates with the item. Calculating it must not modify the scene.</summary>
    [Fact]
    public void ItemAreaRotatesWithObject()
    {
        var item = new SceneObject("Road");
        // The mesh is not centered on the object's origin.
        item.AddComponent<MeshFilter>().sharedMesh = new() { bounds = new(new(0.5f, 0f, 0f), Vector3.one) };
        item.AddComponent<MeshRenderer>().sharedMaterial = new(Shader.Find("Copy")!) { renderQueue = 7 };
        item.AddComponent<BakeToRVTComponent>().m_ItemType = RVTItemType.Road;
        item.transform.SetPositionAndRotation(new(10f, 0f, 20f), Quaternion.Euler(0f, 90f, 0f));
        item.transform.localScale = new(4f, 1f, 2f);
        // Cleared here so that the check after Create notices any write to the transform.
        item.transform.hasChanged = false;
        ItemRenderInfo info = ItemRenderInfo.Create(item)!;
        Assert.False(item.transform.hasChanged);
        Assert.Equal((RVTItemType.Road, 7, item.GetInstanceID()), (info.itemType, info.renderQueue, info.instanceID));
        // The mesh center (0.5, 0, 0) is scaled to (2, 0, 0), and the turn by 90 degrees points it
        // along negative z. From the object at (10, 20), this leads to (10, 18).
        Assert.Equal(10f, info.obb.pivot.x, 0.0001f);
        Assert.Equal(18f, info.obb.pivot.y, 0.0001f);
        // The size comes from the unit mesh and the scale before rotation, so it stays 4 by 2, and
        // the turn appears only in the angle.
        Assert.Equal(4f, info.obb.size.x, 0.0001f);
        Assert.Equal(2f, info.obb.size.y, 0.0001f);
        Assert.Equal(-MathF.PI / 2f, info.obb.rotation, 0.0001f);
        // Without a material the item cannot be drawn, so Create returns null and logs the
        // problem.
        item.GetComponent<MeshRenderer>()!.sharedMaterial = null;
        Assert.Null(ItemRenderInfo.Create(item));
        Assert.Contains("RVT Item Road's Material is missing", TakeProblem());
    }

    /// <summary>
    /// If a distant terrain object is moved and rotated, the items on it move along, except for rounding errors.
    /// </summary>
    [Fact]
    public void ItemMovementIsRelativeToTerrain()
    {
        SceneObject ship = new("Ship");
        SceneObject terrain = new("Ground");
        SceneObject item = new("Decal");
        terrain.transform.SetParent(ship.transform);
        item.transform.SetParent(ship.transform);
        item.transform.position = new(13.7f, 0.1f, 88.3f);
        item.AddComponent<MeshRenderer>().sharedMaterial = new(Shader.Find("Copy")!);
        ItemRenderInfo relativeToTerrain = ItemRenderInfo.Create(item, terrain.transform)!;
        ItemRenderInfo relativeToWorld = ItemRenderInfo.Create(item)!;
        Assert.False(relativeToTerrain.HasMoved || relativeToWorld.HasMoved);
        // Terrain and item share this parent, so their relative position stays the same although
        // both move far through the world.
        ship.transform.SetPositionAndRotation(new(1900f, 30f, -1500f), Quaternion.Euler(3f, 77f, 0f));
        Assert.False(relativeToTerrain.HasMoved);
        Assert.True(relativeToWorld.HasMoved);
        // Moves only the terrain, by a distance that must count as movement and not as a rounding
        // error.
        terrain.transform.localPosition = Vector3.right * 0.1f;
        Assert.True(relativeToTerrain.HasMoved);
    }
}
