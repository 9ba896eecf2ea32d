using Modules.Walking;

namespace Modules.PixelMesh.Data;

/// <summary>The maps that have been loaded, by name. They stay for the rest of the run.</summary>
static class PixelMeshDataManager
{
    static readonly Dictionary<string, PixelMeshDataOrigin> maps = [];

    /// <summary>Null when the file cannot be read or is no map.</summary>
    public static PixelMeshDataOrigin? Load(string path) =>
        maps.TryGetValue(path, out var known) ? known
        : DataFile.Read(path) is { } data ? Load(path, data)
        : null;

    /// <summary>Data for a name that is known is not looked at.</summary>
    public static PixelMeshDataOrigin? Load(string name, ReadOnlySpan<byte> data)
    {
        if (!maps.TryGetValue(name, out var map) && (map = PixelMeshDataOrigin.Parse(data)) is not null)
            maps.Add(name, map);
        return map;
    }
}
