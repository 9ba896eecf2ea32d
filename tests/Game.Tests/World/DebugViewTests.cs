/*
 * Tests three debug views: a pixel grid turned into a texture, a field of tiles with their values,
 * and a quadtree with units and triggers. Each test passes raw arrays to a view or its manager and
 * reads back the texture or the objects created from templates. The pixel grid is offered to the
 * renderer through the static delegate SetDebugTexture, so it must be released at the end of its
 * test.
 */
using Engine;
using Engine.UI;
using EngineTests.Rendering;
using NimbraRenderer;
using VoskEngine;

namespace GameTests.World;

/// <summary>Tests debug views for developers.</summary>
public sealed class DebugViewTests : DrawingTest
{
    /// <summary>
    /// The views find the parts of a cell by child name, so the names given here must match those
    /// that the view looks up.
    /// </summary>
    static SceneObject CreateTemplate(string name, params string[] spriteNames)
    {
        var template = new SceneObject(name);
        foreach (string spriteName in spriteNames)
            new SceneObject(spriteName).AddComponent<SpriteRenderer>().transform.SetParent(template.transform);
        return template;
    }

    [Fact]
    public void PixelGridIsConvertedToDebugTexture()
    {
        var grid = new PixelMeshTextureData();
        byte[] data = [0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0];
        // The grid has 4 x 3 cells of size 5 from the corner (10, 20), so it ends at 10 + 4 * 5 =
        // 30 and 20 + 3 * 5 = 35.
        grid.InitPixelMeshData(10f, 20f, 4, 3, 5, data);
        var texture = (Texture2D)
            NBRPRenderConfigSetting.SetDebugTexture!(out float minX, out float minZ, out float maxX, out float maxZ)!;
        Assert.Equal((10f, 20f, 30f, 35f), (minX, minZ, maxX, maxZ));
        // The only value is at index 5. Counted in columns of three cells, that is x = 1, z = 2,
        // because 1 * 3 + 2 = 5.
        Assert.Equal((1f, 0f), (texture.GetPixel(1, 2).r, texture.GetPixel(1, 1).r));

        // Trigger data has cells of size 1, so it ends at x = 14. It is counted in rows of four,
        // which puts index 5 at x = 1, z = 1.
        grid.InitPixelMeshTriggerData(10f, 20f, 4, 3, data);
        texture = (Texture2D)grid.GetTexture(out _, out _, out maxX, out _)!;
        Assert.Equal(14f, maxX);
        Assert.Equal((0.4f, 0f), (texture.GetPixel(1, 1).a, texture.GetPixel(1, 2).a));
        grid.SetEnable(false);
        Assert.Null(NBRPRenderConfigSetting.SetDebugTexture(out _, out _, out _, out _));
        // A 4 x 4 grid needs 16 values, but the array has only 12.
        Assert.Throws<ArgumentException>(() => grid.InitPixelMeshData(0f, 0f, 4, 4, 1, data));
        grid.Release();
        Assert.Null(NBRPRenderConfigSetting.SetDebugTexture);
        grid.InitPixelMeshData(0f, 0f, 4, 3, 1, data);
        // Releasing an instance that does not own the delegate must leave the registered one in
        // place.
        new PixelMeshTextureData().Release();
        Assert.NotNull(NBRPRenderConfigSetting.SetDebugTexture!(out _, out _, out _, out _));
        grid.Release();
    }

    [Fact]
    public void TileMeshCellsShowTheirValues()
    {
        TileMeshDebug view = new SceneObject("view").AddComponent<TileMeshDebug>();
        view.textObject = CreateTemplate("cell", "sprite", "sprite_num");
        view.sprites = [new(), new()];
        TileMeshDebugManager.Init(view.sceneObject, 3, 2, 1.5f);
        TileMeshDebugManager.SetData(view.sceneObject, [0, 1, 2, 0, 0, 0]);
        Assert.Equal(6, view.transform.childCount);
        Transform thirdCell = view.transform.GetChild(2);
        // Cells are created row by row, so the third one is two steps of 1.5 from the origin.
        AssertNear(new(3f, 0f, 0f), thirdCell.position);
        SpriteRenderer FindSprite(int cell, string name) =>
            view.transform.GetChild(cell).Find(name)!.GetComponent<SpriteRenderer>()!;
        // Value 0 is drawn darker than the others.
        Assert.Equal([99f / 255f, 1f, 1f], Enumerable.Range(0, 3).Select(cell => FindSprite(cell, "sprite").color.r));
        Assert.Same(view.sprites[1], FindSprite(1, "sprite_num").sprite);
        // No digit sprite exists for this value.
        Assert.Null(FindSprite(2, "sprite_num").sprite);
    }

    [Fact]
    public void QuadTreeViewShowsNodesUnitsAndTriggers()
    {
        QuadTreeDebug view = new SceneObject("view").AddComponent<QuadTreeDebug>();
        view.quadTreeObject = CreateTemplate("node", "sprite");
        view.triggerObject = CreateTemplate("trigger", "sprite");
        view.unitObject = CreateTemplate("unit", "sprite");
        // The label has to be part of the template before Init, so that every unit created from it
        // has one.
        Label level = new SceneObject("fCostText").AddComponent<Label>();
        level.transform.SetParent(view.unitObject.transform);
        QuadTreeDebugManager.Init(view.sceneObject, 80f, 40f, 100f, 200f, 2);
        // A tree of depth 2 has 1 + 4 + 16 = 21 nodes, and the children of node n start at index
        // 4n + 1. Only nodes 0, 1 and 5 are set, so node 5 becomes the third child of the view.
        var nodes = new int[21];
        (nodes[0], nodes[1], nodes[5]) = (1, 1, 1);
        SetData(nodes, [7f, 0f, 2f, 1.5f, 10f, 0f, 20f], [3f, 2f, 0f, 0f, 0f], []);

        // Node 1 is the upper left quarter of the map, and node 5 is the upper left quarter of node 1.
        QuadTreeComp node = view.transform.GetChild(2).GetComponent<QuadTreeComp>()!;
        // The map is 80 x 40 around (100, 200), so its upper left corner is (60, 220). Node 5
        // measures 20 x 10 there, which puts its centre at (70, 215).
        Assert.Equal((70f, 215f, 20f, 10f, 2), (node.centerX, node.centerY, node.width, node.height, node.level));
        QuadTreeUnitComp unit = view.sceneObject.GetComponentInChildren<QuadTreeUnitComp>()!;
        // The label shows the third number of the unit's record. The fifth and seventh numbers
        // give x and z.
        Assert.Equal("2", unit.sceneObject.GetComponentInChildren<Label>()!.text);
        AssertNear(new(10f, 10f, 20f), unit.transform.position);

        // The unit glides to its new position. The trigger and the node disappear.
        nodes[5] = 0;
        SetData(nodes, [7f, 0f, 2f, 1.5f, 16f, 0f, 20f], [], [4f, 0f, 0f, 0f, 6f, 2f, 0f]);
        Frame.Run(0.1);
        // After 0.1 seconds the unit is halfway from x = 10 to 16. The next 0.2 seconds bring it
        // to the target without overshooting.
        AssertNear(new(13f, 10f, 20f), unit.transform.position);
        Frame.Run(0.2);
        AssertNear(new(16f, 10f, 20f), unit.transform.position);
        Assert.False(node.sceneObject.activeSelf);
        // The circle with ID 3 is missing from the second call and is gone, so only the rectangle
        // with ID 4 remains.
        Assert.Equal(4, Assert.Single(view.sceneObject.GetComponentsInChildren<QuadTreeTriggerComp>()).triggerID);

        void SetData(int[] nodes, float[] units, float[] circles, float[] rectangles) =>
            QuadTreeDebugManager.SetData(view.sceneObject, nodes, units, circles, [], rectangles);
    }
}
