using Engine;

namespace LandTiles;

/// <summary>Writes the materials of terrain chunks.</summary>
public static class MaterialExporter
{
    /// <param name="material">
    /// A material whose shader draws terrain tiles, such as Objects/Ground. Its "_NormalMap" contains the terrain normals of
    /// the chunk.
    /// </param>
    /// <param name="textures">
    /// The textures that only this chunk uses. They are stored in the same file; other textures are referenced by path.
    /// </param>
    public static void Write(TileFolder folder, int x, int z, Material material, params Texture2D[] textures)
    {
        string path = folder.MaterialAt(x, z);
        string PathOf(Texture2D texture) => $"{path}_{texture.name}.texture";
        foreach (Texture2D texture in textures)
            AssetFormats.Written(PathOf(texture), texture);
        // Encoding the textures takes most of the time, so it runs in parallel.
        var packed = textures.AsParallel().Select(texture => (PathOf(texture), StoredFile.Write(texture)));
        folder.Write(path, [.. packed, (path + ".mat", StoredFile.Write(material))]);
    }
}
