/*
 * Assembles an open world in memory and exports its terrain tiles in a second step. The
 * constructor shapes the ground first and then derives the overview map, the materials and the
 * scene objects from it. One Relief instance supplies the heights, and Road and Landmarks modify
 * it, so the order of the steps in the constructor matters. WriteTiles reads the same finished
 * heights when it writes the chunks.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using SampleScene.Scenery;
using TerrainTiles;

namespace SampleScene.OpenWorld;

/// <summary>An open world of 2 x 2 km. Most of it is in files that are loaded and unloaded as the camera moves.</summary>
sealed class OpenWorldScene
{
    public const string Name = "WideLand";

    public readonly SceneBuilder Scene = new();
    public readonly VolumeProfile Profile;
    public readonly Texture2D MapTexture;
    public readonly Material TerrainMaterial;
    public readonly Material WaterMaterial;
    public readonly Material UnderwaterSurfaceMaterial;
    public readonly VolumeProfile UnderwaterProfile = UnderwaterVolume.CreateProfile(Relief.WaterLevel);

    readonly Relief relief = new();
    readonly TerrainMaterials chunkMaterials;
    /// <summary>
    /// Kept after construction because WriteTiles fills in its height ranges later.
    /// </summary>
    readonly OpenWorldRVT volume;

    public OpenWorldScene(SceneBuilder village, Materials materials)
    {
        // The Road constructor already levels the ground along its route, so the building sites
        // take their heights from the changed terrain.
        Road road = new(relief);
        Landmarks landmarks = new(Scene, village, relief, road);
        landmarks.LevelBuildingSites();
        chunkMaterials = new(relief, materials.Ground);
        // Samples the heights at once. Both levelings must be done by now, or the map would show
        // natural ground at the road and the houses.
        MapTexture = chunkMaterials.CreateMap();
        TerrainMaterial = SetMap(new(Shader.Find("Objects/Land")!) { name = "Land" });
        WaterMaterial = SetMap(new(materials.Water));
        UnderwaterSurfaceMaterial = SetMap(new(materials.WaterFromBelow));

        volume = AddTerrain(materials.Ground);
        road.Build(Scene, materials.Track);
        SceneObject lake = Scene.Add("Water", "Lake", Vector3.up * Relief.WaterLevel, Quaternion.identity);
        Scene.AddRenderer(lake, new WaterSurface(relief).Create(), WaterMaterial, UnderwaterSurfaceMaterial).shadowCastingMode =
            ShadowCastingMode.Off;
        lake.tag = "SSPRPlane";
        UnderwaterVolume.Add(
            Scene,
            new(0.5f * Relief.Size, Relief.WaterLevel, 0.5f * Relief.Size),
            Relief.Size,
            UnderwaterProfile
        );
        landmarks.Build();
        // Use little haze, so that the opposite end is visible.
        Daylight light = new(Scene, materials, hazeDensity: 0.0003f);
        Profile = light.Add(new(Relief.Lake.x, Relief.WaterLevel + 30f, Relief.Lake.y));
        // The diagonal of the terrain is about 2896 m, so a far plane at 3500 m does not cut off
        // the opposite corner.
        light.AddCamera(new(700f, 38f, 560f), new(730f, 36f, 900f)).farClipPlane = 3500f;
    }

    /// <summary>
    /// Requires that MapTexture is set. The scale 1 / 2048 without an offset takes position 1024 to
    /// texture coordinate 0.5.
    /// </summary>
    Material SetMap(Material material)
    {
        material.SetTexture("_LandMap", MapTexture);
        material.SetVector("_LandArea", new(1f / Relief.Size, 0f, 0f, 0f));
        return material;
    }

    OpenWorldRVT AddTerrain(Material sharedMaterial)
    {
        SceneObject terrain = Scene.AddRoot("RVTVolume-" + Name);
        terrain.AddComponent<LandSurface>().m_Material = TerrainMaterial;
        OpenWorldRVT map = terrain.AddComponent<OpenWorldRVT>();
        map.m_MapChunkSize = new(Relief.ChunkLayout.ChunkSize, Relief.ChunkLayout.HeightScale);
        // 16 chunks of 128 m span 2048 m, which has to match Relief.Size.
        map.m_MapSizeInChunks = new(Relief.ChunkLayout.ChunksPerSide, Relief.ChunkLayout.ChunksPerSide);
        map.m_HeightMapSize = Relief.ChunkLayout.HeightMapSize;
        map.m_SharedMaterial = sharedMaterial;
        map.LODSettings = [256, 512, 1024, 2048];
        return map;
    }

    /// <summary>Writes the files of the terrain, and stores the height range of each chunk in the scene.</summary>
    public void WriteTiles(TileDirectory directory)
    {
        Vector2[] heightRanges = volume.m_TileHeightInfo = HeightExporter.Write(directory, Relief.ChunkLayout, relief.GetSample);
        for (int i = 0; i < heightRanges.Length; i++)
        {
            // Chunks are numbered row by row along x: index 35 is x = 3, z = 2.
            var (x, z) = (i % Relief.ChunkLayout.ChunksPerSide, i / Relief.ChunkLayout.ChunksPerSide);
            var (material, textures) = chunkMaterials.CreateChunk(x, z);
            MaterialExporter.Write(directory, x, z, material, textures);
        }
    }
}
