using Engine;

namespace TerrainTiles;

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
    public static void Write(TileDirectory directory, int x, int z, Material material, params Texture2D[] textures)
    {
        string path = directory.GetMaterialPath(x, z);
        string GetTexturePath(Texture2D texture) => $"{path}_{texture.name}.texture";
        foreach (Texture2D texture in textures)
            AssetFormats.Written(GetTexturePath(texture), texture);
        // Encoding the textures takes most of the time, so it runs in parallel.
        var packed = textures.AsParallel().Select(texture => (GetTexturePath(texture), StoredFile.Write(texture)));
        directory.Write(path, [.. packed, (path + ".mat", StoredFile.Write(material))]);
    }
}
