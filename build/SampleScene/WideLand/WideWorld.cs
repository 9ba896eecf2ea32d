using Engine;
using Engine.Rendering;
using LandTiles;
using NimbraRenderer;
using SampleScene.Places;

namespace SampleScene.WideLand;

/// <summary>A land of 2 x 2 km, most of which is not in its scene but in files that come and go with the camera.</summary>
sealed class WideWorld
{
    public const string Name = "WideLand";

    public readonly Placing Placing = new();
    public readonly VolumeProfile Look;
    public readonly Material Water;
    public readonly Material FarLand;

    readonly Relief relief = new();
    readonly Materials materials;
    readonly Ground ground;
    readonly OpenWorldRVT map;

    public WideWorld(Placing village, Materials materials)
    {
        this.materials = materials;
        ground = new(relief, materials.Ground);
        FarLand = WideLand.FarLand.Paint(relief, ground);
        map = AddGround();
        map.sceneObject.AddComponent<LandSurface>().m_Material = FarLand;
        var water = new Water(relief);
        Water = water.Paint(materials.Water);
        SceneObject lake = Placing.Add("Land", "Water", Vector3.up * Relief.WaterLevel, Quaternion.identity);
        Placing.Show(lake, water.Surface(), Water).shadowCastingMode = ShadowCastingMode.Off;
        lake.tag = "SSPRPlane";
        new Landmarks(Placing, village, relief).Build();
        // Clear air: one sees to the other end.
        Daylight light = new(Placing, materials, haze: 0.0003f);
        Look = light.Add(new(Relief.Lake.x, Relief.WaterLevel + 30f, Relief.Lake.y));
        light.AddCamera(new(930f, 62f, 470f), new(1000f, 40f, 900f)).farClipPlane = 3500f;
    }

    OpenWorldRVT AddGround()
    {
        OpenWorldRVT ground = Placing.Root("RVTVolume-" + Name).AddComponent<OpenWorldRVT>();
        ground.m_MapChunkSize = new(Relief.Cut.ChunkSize, Relief.Cut.HeightScale);
        ground.m_MapSizeInChunks = new(Relief.Cut.ChunksPerSide, Relief.Cut.ChunksPerSide);
        ground.m_HeightMapSize = Relief.Cut.HeightMapSize;
        ground.LODSettings = [256, 512, 1024, 2048];
        return ground;
    }

    /// <summary>Writes the files of the ground, and notes in the scene how high each chunk is.</summary>
    public void WriteTiles(TileFolder folder)
    {
        Vector2[] ranges = map.m_TileHeightInfo = HeightExporter.Write(folder, Relief.Cut, relief.At);
        for (int i = 0; i < ranges.Length; i++)
        {
            var (x, z) = (i % Relief.Cut.ChunksPerSide, i / Relief.Cut.ChunksPerSide);
            var (material, textures) = ground.Chunk(x, z);
            MaterialExporter.Write(folder, x, z, material, textures);
        }
    }
}
