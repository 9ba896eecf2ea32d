using Engine;
using LandTiles;

namespace SampleScene.WideLand;

/// <summary>A land of 2 x 2 km, most of which is not in its scene but in files that come and go with the camera.</summary>
sealed class WideWorld(Materials materials)
{
    public const string ScenePath = "Assets/Package/scenes/WideLand.json";

    readonly Relief relief = new();

    /// <summary>Writes the files of the ground.</summary>
    public void WriteTiles(string content)
    {
        var folder = new TileFolder(content, ScenePath);
        Vector2[] ranges = HeightExporter.Write(folder, Relief.Cut, relief.At);
        var ground = new Ground(relief, materials.Ground);
        for (int i = 0; i < ranges.Length; i++)
        {
            var (x, z) = (i % Relief.Cut.ChunksPerSide, i / Relief.Cut.ChunksPerSide);
            var (material, textures) = ground.Chunk(x, z);
            MaterialExporter.Write(folder, x, z, material, textures);
        }
    }
}
