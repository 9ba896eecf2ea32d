using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The data that the tiles of a <see cref="VirtualTextureSpace"/> contain.</summary>
public enum VirtualTextureContent
{
    Albedo = 0,
    AlbedoNormalRoughness = 1,
    WorldHeightNormal = 2,
    WorldHeight = 3,
}

/// <summary>The texture formats and file locations of virtual textures.</summary>
public static class VirtualTextureConfig
{
    /// <summary>The border of a height tile in texels.</summary>
    public const int VirtualHeightmapBorderSize = 4;

    /// <summary>The directory for the exported files of a scene, next to the scene file.</summary>
    public const string ExportRootPath = "RVTRelease";

    /// <summary>The subdirectory for height maps.</summary>
    public const string ExportHeightmapPath = "Heightmap";

    /// <summary>The subdirectory for materials.</summary>
    public const string ExportMatPath = "Material";

    // Colors are stored as square roots, which are visually equivalent to sRGB and faster to read.
    static readonly GraphicsFormat[][] layerFormats =
    [
        [GraphicsFormat.R8G8B8A8_UNorm],
        [GraphicsFormat.R8G8B8A8_UNorm, GraphicsFormat.R8G8B8A8_UNorm],
        [GraphicsFormat.R8G8B8A8_UNorm],
        [GraphicsFormat.R16_UNorm],
    ];

    /// <summary>Returns the format of each texture that a content type needs.</summary>
    public static GraphicsFormat[] GetLayerFormats(VirtualTextureContent content) => layerFormats[(int)content];
}
