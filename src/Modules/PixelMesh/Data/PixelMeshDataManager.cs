using Modules.Walking;

namespace Modules.PixelMesh.Data;

/// <summary>The loaded maps by name. They stay loaded until the program ends.</summary>
static class PixelMeshDataManager
{
    static readonly Dictionary<string, PixelMeshDataOrigin> maps = [];

    /// <summary>Loads a map from a file. Returns null if the file cannot be read or is not a map.</summary>
    public static PixelMeshDataOrigin? Load(string path) =>
        maps.TryGetValue(path, out var loadedMap) ? loadedMap
        : DataFile.Read(path) is { } data ? Load(path, data)
        : null;

    /// <summary>Loads a map from data. If a map with this name is already loaded, the data is ignored.</summary>
    public static PixelMeshDataOrigin? Load(string name, ReadOnlySpan<byte> data)
    {
        if (!maps.TryGetValue(name, out var map) && (map = PixelMeshDataOrigin.Parse(data)) is not null)
            maps.Add(name, map);
        return map;
    }
}
