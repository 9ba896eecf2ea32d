using Engine;

namespace LandTiles;

/// <summary>Writes what the chunks of a land are painted with.</summary>
public static class MaterialExporter
{
    /// <param name="material">Its shader paints tiles, as Objects/Ground does. "_NormalMap" is how the chunk's ground is inclined.</param>
    /// <param name="textures">Those that only this chunk has: they lie in the same file. Others are referred to by their paths.</param>
    public static void Write(TileFolder folder, int x, int z, Material material, params Texture2D[] textures)
    {
        string path = folder.MaterialAt(x, z);
        string PathOf(Texture2D texture) => $"{path}_{texture.name}.texture";
        foreach (Texture2D texture in textures)
            AssetFormats.Written(PathOf(texture), texture);
        // Packing the pictures is most of the work.
        var packed = textures.AsParallel().Select(texture => (PathOf(texture), StoredFile.Write(texture)));
        folder.Write(path, [.. packed, (path + ".mat", StoredFile.Write(material))]);
    }
}
