using Modules.NavMesh.Surfaces;
using Modules.Walking;

namespace Modules.NavMesh;

/// <summary>The loaded surfaces by name. All meshes share them, and they stay loaded until the program ends.</summary>
static class SampleManager
{
    /// <summary>The only supported type of data. Scripts may also pass 1, but then nothing is loaded.</summary>
    const int TileMesh = 0;

    static readonly Dictionary<string, Surface> surfaces = [];

    /// <summary>Loads a surface from a file. Returns null if the file cannot be read or does not contain a surface.</summary>
    public static Surface? Load(string path, int type) =>
        surfaces.TryGetValue(path, out Surface? loadedSurface) ? loadedSurface
        : DataFile.Read(path) is { } data ? Load(path, data, type)
        : null;

    /// <summary>
    /// Loads a surface from data. If a surface with this name is already loaded, the data is ignored. Returns null if the data
    /// is invalid or its type is not supported.
    /// </summary>
    public static Surface? Load(string name, ReadOnlySpan<byte> data, int type)
    {
        if (surfaces.TryGetValue(name, out Surface? surface) || type != TileMesh)
            return surface;
        try
        {
            surface = Surface.Load(data);
        }
        catch (InvalidDataException)
        {
            return null; // The script gets the result and decides what to do.
        }
        surfaces.Add(name, surface);
        return surface;
    }
}
