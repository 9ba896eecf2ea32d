using Modules.NavMesh.Surfaces;
using Modules.Walking;

namespace Modules.NavMesh;

/// <summary>The surfaces that have been loaded, by name. They stay for the rest of the run and serve all meshes.</summary>
static class SampleManager
{
    /// <summary>The only kind of data there is. Scripts also know 1, which never loads.</summary>
    const int TileMesh = 0;

    static readonly Dictionary<string, Surface> surfaces = [];

    /// <summary>Null when the file cannot be read or holds no surface.</summary>
    public static Surface? Load(string path, int type) =>
        surfaces.TryGetValue(path, out Surface? known) ? known
        : DataFile.Read(path) is { } data ? Load(path, data, type)
        : null;

    /// <summary>Data for a name that is known is not looked at.</summary>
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
            return null; // The script is told, and decides what that means.
        }
        surfaces.Add(name, surface);
        return surface;
    }
}
