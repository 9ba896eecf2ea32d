/*
 * Paints single terrain tiles with TilePainter and compares their pixels with values calculated by
 * hand, without a camera or a terrain component. Each test creates its own system with one tile of
 * 8 by 8 units at (100, 50). The order matters: SetRequestData names the tile, Update puts it into
 * UploadTiles, and only then can it be painted and read.
 */
using Engine;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace PipelineTests.Ground;

public sealed class TerrainItemTests : DrawingTest
{
    /// <summary>
    /// The road is rotated by 45 degrees. Its position in the tile must match its world position, and its normals must be
    /// rotated, too.
    /// </summary>
    [Fact]
    public void RoadIsPaintedAtItsWorldPosition()
    {
        Texture2D white = new(1, 1, GraphicsFormat.R8G8B8A8_UNorm);
        white.SetPixels([Color.white]);
        Texture2D normalMap = new(1, 1, GraphicsFormat.R8G8B8A8_UNorm);
        // The red value 0.9 decodes to a slope of 2 * 0.9 - 1 = 0.8 along the x axis of the road,
        // and the green value 0.5 to 0.
        normalMap.SetPixels([new(0.9f, 0.5f, 1f)]);
        SceneObject road = new("Road");
        // This is the center of the tile, which spans x = 100 to 108 and z = 50 to 58.
        road.transform.SetPositionAndRotation(new(104f, 3f, 54f), Quaternion.Euler(90f, 45f, 0f));
        road.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        Material material = new(Shader.Find("Objects/GroundItem")!);
        material.SetTexture("_AlbedoMap", white);
        material.SetTexture("_NormalMap", normalMap);
        road.AddComponent<MeshRenderer>().sharedMaterial = material;

        RVTPararms settings = new()
        {
            terrainTileSize = 8,
            pageTableSize = 1,
            tilesPerSide = 1,
            heightRange = new(10f, 0f),
        };
        VirtualTextureSystem system = new() { PackedVTOriginUniform = new(100f, 50f, 1f / 8f, 1f / 8f) };
        ItemRenderInfo[] items = [ItemRenderInfo.Create(road)!];
        system.CreateVirtualTexture(settings, null, LoadMaterial);
        system.SetRequestData(0, [new() { mat = new(Shader.Find("Objects/Ground")!) }]);
        system.Update(1);
        VirtualTexturePhysicalSpace tiles = system.GetSpace(0).Tiles;
        Run(commands => TilePainter.Paint(commands, tiles, tiles.UploadTiles[0]));
        int center = tiles.TileSizeWithBorder / 2;
        Color terrainColor = PixelOf(tiles.Textures[0], 4, 4);
        Assert.True(PixelOf(tiles.Textures[0], center, center).r > 0.99f);
        // The road is a square with sides of length 2 that is rotated by 45 degrees in the tile.
        Assert.True(PixelOf(tiles.Textures[0], center, center + 19).r > 0.99f);
        // A tile has 16 pixels per unit, so the corners of the rotated road lie 22.6 pixels from
        // the center on the axes. The pixel at 19 is covered only because of the rotation, and the
        // one at (15, 15) would be covered only without it.
        Assert.Equal(terrainColor, PixelOf(tiles.Textures[0], center + 15, center + 15));
        Color normal = PixelOf(tiles.Textures[1], center, center);
        // Rotated by 45 degrees, the slope (0.8, 0) becomes (0.566, -0.566), which is stored as
        // 0.783 and 0.217.
        Assert.Equal(0.5f + 0.5f * 0.8f * 0.7071f, normal.r, 0.01f);
        Assert.Equal(0.5f - 0.5f * 0.8f * 0.7071f, normal.g, 0.01f);

        // With an alpha of 0.5, half of the light comes from the terrain. Tiles store the square roots of linear colors.
        material.SetFloat("_Alpha", 0.5f);
        Run(commands => TilePainter.Paint(commands, tiles, tiles.UploadTiles[0]));
        // For a terrain value of 0.5, the result is the root of (1 + 0.25) / 2, or 0.79. Blending
        // the stored values directly would give 0.75.
        Assert.Equal(
            MathF.Sqrt((1f + terrainColor.r * terrainColor.r) / 2f),
            PixelOf(tiles.Textures[0], center, center).r,
            0.01f
        );

        // The item list still contains the destroyed road, and the painter must cope with that and
        // leave plain terrain.
        Engine.Object.DestroyImmediate(road);
        Run(commands => TilePainter.Paint(commands, tiles, tiles.UploadTiles[0]));
        Assert.Equal(terrainColor, PixelOf(tiles.Textures[0], center, center));
        system.Dispose();

        // Supplies the road as the item of the tile. The terrain material comes from the request,
        // so no material data is returned.
        MatFileData? LoadMaterial(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo)
        {
            decalRenderInfo = items;
            return null;
        }
    }

    /// <summary>The terrain rises to the right with a gradient of 0.5.</summary>
    [Fact]
    public void HeightTilesMatchTerrainMesh()
    {
        RVTPararms settings = new()
        {
            terrainTileSize = 8,
            pageTableSize = 1,
            tilesPerSide = 1,
            heightRange = new(10f, 2f),
            contentType = VirtualTextureContent.WorldHeight,
        };
        VirtualTextureSystem system = new() { PackedVTOriginUniform = new(100f, 50f, 1f / 8f, 1f / 8f) };
        system.CreateVirtualTexture(settings, null, null);
        // The right rotation applies first: it lays the quad flat, and the left one then tilts it
        // around the z axis.
        Quaternion slope = Quaternion.Euler(0f, 0f, MathF.Atan(0.5f) * Mathf.Rad2Deg) * Quaternion.Euler(90f, 0f, 0f);
        RVTRequest request = new()
        {
            mat = new(Shader.Find("Objects/Ground")!),
            mesh = Shapes.Quad,
            worldMat = Matrix4x4.TRS(new(104f, 5f, 54f), slope, Vector3.one * 8f),
        };
        system.SetRequestData(0, [request]);
        system.Update(1);
        VirtualTexturePhysicalSpace tiles = system.GetSpace(0).Tiles;
        Run(commands => TilePainter.Paint(commands, tiles, tiles.UploadTiles[0]));
        int center = tiles.TileSizeWithBorder / 2;
        // Tiles store (height - 2) / 10, so the center at height 5 gives 0.3. The next pixel lies
        // 32 pixels or 2 units to the right, where the height is 6, which gives 0.4.
        Assert.Equal(0.3f, PixelOf(tiles.Textures[0], center, center).r, 0.003f);
        Assert.Equal(0.4f, PixelOf(tiles.Textures[0], center + 32, center).r, 0.003f);
        system.Dispose();
    }
}
