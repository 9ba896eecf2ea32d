/*
 * Assembles a 2048 m wide terrain as a scene, then exports its chunks to files. The constructor
 * first shapes one shared relief, paints the map and the materials from it, and then adds terrain,
 * road, water, landmarks, light and camera to the scene. WriteTiles runs on the finished object
 * and reads the same relief, so that the files match what stands in the scene.
 */
using Engine;
using Engine.Rendering;
using LandTiles;
using NimbraRenderer;
using SampleScene.Places;

namespace SampleScene.WideLand;

/// <summary>An open world of 2 x 2 km. Most of it is in files that are loaded and unloaded as the camera moves.</summary>
sealed class OpenWorld
{
    public const string Name = "WideLand";

    public readonly SceneBuilder Scene = new();
    public readonly VolumeProfile Profile;
    public readonly Texture2D MapTexture;
    public readonly Material LandMaterial;
    public readonly Material WaterMaterial;
    public readonly Material UnderwaterSurfaceMaterial;
    public readonly VolumeProfile UnderwaterProfile = UnderwaterVolume.CreateProfile(Relief.WaterLevel);

    /// <summary>
    /// The road and the building sites change these heights in place. Whatever is painted, placed
    /// or exported later relies on them staying as they are.
    /// </summary>
    readonly Relief relief = new();
    readonly TerrainMaterials ground;
    readonly OpenWorldRVT volume;

    public OpenWorld(SceneBuilder village, Materials materials)
    {
        Road road = new(relief);
        Landmarks landmarks = new(Scene, village, relief, road);
        // Comes after the road, whose constructor levels terrain too, and before the map, which is
        // painted from the final heights and slopes.
        landmarks.LevelBuildingSites();
        ground = new(relief, materials.Ground);
        MapTexture = ground.CreateMap();
        // SetMap reads MapTexture, and AddTerrain reads LandMaterial, so both fields must be
        // assigned before those calls.
        LandMaterial = SetMap(new(Shader.Find("Objects/Land")!) { name = "Land" });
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
        // The diagonal of the terrain is about 2900 m (2048 x 1.41), so the opposite corner stays
        // within the clipping distance.
        light.AddCamera(new(700f, 38f, 560f), new(730f, 36f, 900f)).farClipPlane = 3500f;
    }

    Material SetMap(Material material)
    {
        material.SetTexture("_LandMap", MapTexture);
        // The first component scales metres to map coordinates: 1024 m becomes 0.5, the middle of
        // the map.
        material.SetVector("_LandArea", new(1f / Relief.Size, 0f, 0f, 0f));
        return material;
    }

    OpenWorldRVT AddTerrain(Material sharedMaterial)
    {
        SceneObject terrain = Scene.AddRoot("RVTVolume-" + Name);
        terrain.AddComponent<LandSurface>().m_Material = LandMaterial;
        OpenWorldRVT map = terrain.AddComponent<OpenWorldRVT>();
        map.m_MapChunkSize = new(Relief.ChunkLayout.ChunkSize, Relief.ChunkLayout.HeightScale);
        map.m_MapSizeInChunks = new(Relief.ChunkLayout.ChunksPerSide, Relief.ChunkLayout.ChunksPerSide);
        map.m_HeightMapSize = Relief.ChunkLayout.HeightMapSize;
        map.m_SharedMaterial = sharedMaterial;
        map.LODSettings = [256, 512, 1024, 2048];
        return map;
    }

    /// <summary>Writes the files of the terrain, and stores the height range of each chunk in the scene.</summary>
    public void WriteTiles(TileDirectory folder)
    {
        Vector2[] heightRanges = volume.m_TileHeightInfo = HeightExporter.Write(folder, Relief.ChunkLayout, relief.GetSample);
        for (int i = 0; i < heightRanges.Length; i++)
        {
            // Chunks are numbered along x first: with 16 per side, i = 35 is x = 3, z = 2.
            var (x, z) = (i % Relief.ChunkLayout.ChunksPerSide, i / Relief.ChunkLayout.ChunksPerSide);
            var (material, textures) = ground.CreateChunk(x, z);
            MaterialExporter.Write(folder, x, z, material, textures);
        }
    }
}
