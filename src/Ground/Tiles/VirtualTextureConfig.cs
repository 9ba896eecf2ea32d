using Engine;

namespace NimbraRenderer.RVT;

/// <summary>What the tiles of a space hold.</summary>
public enum VirtualTextureContent
{
    Albedo = 0,
    AlbedoNormalRoughness = 1,
    WorldHeightNormal = 2,
    WorldHeight = 3,
}

/// <summary>The texture formats of each content.</summary>
public static class VirtualTextureConfig
{
    /// <summary>In texels.</summary>
    public const int VirtualHeightmapBorderSize = 4;

    /// <summary>The folder of the exported files of a scene, beside the scene, and what there is in it.</summary>
    public const string ExportRootPath = "RVTRelease";
    public const string ExportHeightmapPath = "Heightmap";
    public const string ExportMatPath = "Material";

    // Colours are stored as their square roots, which are as good as sRGB for the eye and quicker to read.
    static readonly GraphicsFormat[][] layers =
    [
        [GraphicsFormat.R8G8B8A8_UNorm],
        [GraphicsFormat.R8G8B8A8_UNorm, GraphicsFormat.R8G8B8A8_UNorm],
        [GraphicsFormat.R8G8B8A8_UNorm],
        [GraphicsFormat.R16_UNorm],
    ];

    /// <summary>One format for each texture that a tile has a part of.</summary>
    public static GraphicsFormat[] LayersOf(VirtualTextureContent content) => layers[(int)content];
}
