/*
 * Builds the scene of the open world around a single height field, and writes the terrain's chunks
 * to files on request. Construction goes from shaping the heights to painting them and then to
 * placing objects on them, because each stage reads the result of the one before. The village
 * supplies the originals of the copied landmarks, and its materials are the basis for ground,
 * water and road.
 */
using Engine;
using Engine.Rendering;
using LandTiles;
using NimbraRenderer;
using SampleScene.Places;

namespace SampleScene.WideLand;

/// <summary>An open world of 2 x 2 km. Most of it is in files that are loaded and unloaded as the camera moves.</summary>
sealed class WideWorld
{
    public const string Name = "WideLand";

    public readonly Placing Placing = new();
    public readonly VolumeProfile Look;
    public readonly Texture2D Map;
    public readonly Material Land;
    public readonly Material Water;
    public readonly Material WaterFromBelow;
    public readonly VolumeProfile UnderWaterLook = UnderWater.MakeLook(Relief.WaterLevel);

    readonly Relief relief = new();
    readonly Ground ground;
    readonly OpenWorldRVT volume;

    public WideWorld(Placing village, Materials materials)
    {
        // Constructing the road already levels the terrain along its course, while its mesh
        // follows later in Build.
        Road road = new(relief);
        Landmarks landmarks = new(Placing, village, relief, road);
        // Each site takes its height from the terrain as the road left it. Levelling after the map
        // is painted would leave colors that do not fit the slopes.
        landmarks.LevelGround();
        ground = new(relief, materials.Ground);
        Map = ground.Map();
        Land = ShowMap(new(Shader.Find("Objects/Land")!) { name = "Land" });
        Water = ShowMap(new(materials.Water));
        WaterFromBelow = ShowMap(new(materials.WaterFromBelow));

        volume = AddGround(materials.Ground);
        road.Build(Placing, materials.Track);
        // The mesh lies at height 0, so the position of this object lifts it to the water level.
        SceneObject lake = Placing.Add("Water", "Lake", Vector3.up * Relief.WaterLevel, Quaternion.identity);
        Placing.Show(lake, new Water(relief).Surface(), Water, WaterFromBelow).shadowCastingMode = ShadowCastingMode.Off;
        lake.tag = "SSPRPlane";
        UnderWater.Add(Placing, new(0.5f * Relief.Size, Relief.WaterLevel, 0.5f * Relief.Size), Relief.Size, UnderWaterLook);
        landmarks.Build();
        // Use little haze, so that the opposite end is visible.
        Daylight light = new(Placing, materials, haze: 0.0003f);
        Look = light.Add(new(Relief.Lake.x, Relief.WaterLevel + 30f, Relief.Lake.y));
        light.AddCamera(new(700f, 38f, 560f), new(730f, 36f, 900f)).farClipPlane = 3500f;
    }

    Material ShowMap(Material material)
    {
        material.SetTexture("_LandMap", Map);
        // Scales positions by 1 / 2048 without an offset, since the map starts at the origin.
        material.SetVector("_LandArea", new(1f / Relief.Size, 0f, 0f, 0f));
        return material;
    }

    OpenWorldRVT AddGround(Material shared)
    {
        SceneObject ground = Placing.Root("RVTVolume-" + Name);
        ground.AddComponent<LandSurface>().m_Material = Land;
        OpenWorldRVT map = ground.AddComponent<OpenWorldRVT>();
        map.m_MapChunkSize = new(Relief.Cut.ChunkSize, Relief.Cut.HeightScale);
        // 16 chunks of 128 m give the 2048 m of Relief.Size, and these values must keep matching.
        map.m_MapSizeInChunks = new(Relief.Cut.ChunksPerSide, Relief.Cut.ChunksPerSide);
        map.m_HeightMapSize = Relief.Cut.HeightMapSize;
        map.m_SharedMaterial = shared;
        map.LODSettings = [256, 512, 1024, 2048];
        return map;
    }

    /// <summary>Writes the files of the terrain, and stores the height range of each chunk in the scene.</summary>
    public void WriteTiles(TileFolder folder)
    {
        // The ranges go into a component of the scene, so a scene saved before this call lacks
        // them.
        Vector2[] ranges = volume.m_TileHeightInfo = HeightExporter.Write(folder, Relief.Cut, relief.At);
        for (int i = 0; i < ranges.Length; i++)
        {
            // Index 35 is the chunk x = 3, z = 2, as a row has 16 chunks.
            var (x, z) = (i % Relief.Cut.ChunksPerSide, i / Relief.Cut.ChunksPerSide);
            var (material, textures) = ground.Chunk(x, z);
            MaterialExporter.Write(folder, x, z, material, textures);
        }
    }
}
