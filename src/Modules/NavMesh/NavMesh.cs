using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.NavMesh.Surfaces;
using Modules.Walking;

namespace Modules.NavMesh;

/// <summary>
/// A surface and the units on it. Scripts give orders to the units, call <see cref="Update"/> in each tick and then query the
/// events. Without a surface there can be no units.
/// </summary>
[PyType("vosk_nav_mesh.NavMesh", Doc = "NavMesh", CreatedByNew = true, MismatchMessage = "PyNavMesh_{method} args type error")]
public sealed partial class NavMesh
{
    /// <summary>The maximum distance along each axis at which the ground near a position is found.</summary>
    static readonly Vector3 searchExtents = new(10f, 10f, 10f);

    Surface? surface;
    HeightMap? heightMap;
    TrackManager tracks = new();

    [Py(Doc = "Loads a surface from a file. All meshes share it. Returns False if the file cannot be loaded.")]
    public bool Init(string path, int sampleType) => SetSurface(SampleManager.Load(path, sampleType));

    [Py(Doc = "Loads a surface from bytes under a name. If a surface with this name is already loaded, the data is ignored.")]
    public bool InitByData(string name, ReadOnlySpan<byte> data, int sampleType) =>
        SetSurface(SampleManager.Load(name, data, sampleType));

    bool SetSurface(Surface? newSurface)
    {
        if (newSurface is null)
            return false;
        surface = newSurface;
        tracks = new();
        units.Clear();
        events.Clear();
        return true;
    }

    [Py(Doc = "Adds a height map for all meshes, from bytes or from the file at its path.")]
    public bool AddHeightMap(
        string? path,
        float baseHeight,
        long width,
        long depth,
        float originX,
        float originZ,
        BorrowedRef data = default
    )
    {
        if (path is null)
            throw PyError.TypeError("PyNavMesh_AddHeightMap height_map_path is null error");
        ReadOnlySpan<byte> bytes = data.IsNull || data == Builtins.None ? default : FromPython.Bytes(data);
        if ((bytes.IsEmpty ? DataFile.Read(path) : bytes.ToArray()) is not { } heights)
            return false;
        HeightMap.Add(path, new(heights, baseHeight, width, depth, originX, originZ));
        return true;
    }

    [Py(Doc = "Selects a height map. Returns False and changes nothing if it does not exist.")]
    public bool SetHeightMap(string? name)
    {
        if (name is null)
            throw PyError.TypeError("PyNavMesh_SetHeightMap height_map_path is null error");
        if (HeightMap.Find(name) is not { } map)
            return false;
        heightMap = map;
        return true;
    }

    [Py(Doc = "Returns the height of the ground near a position.")]
    public float GetHeight(float x, float y, float z)
    {
        if (surface is null)
            return 0f;
        Vector3 position = ApplyMapHeight(new(x, y, z));
        return surface.FindNearest(position, searchExtents, QueryFilter.Any) is var (_, point) ? point.y : position.y;
    }

    /// <summary>
    /// Returns the position with the height that the height map specifies for it. Without a map, the position is returned
    /// unchanged. The x axis of the map points in the opposite direction.
    /// </summary>
    Vector3 ApplyMapHeight(Vector3 position) =>
        heightMap is null ? position : new(position.x, heightMap.GetHeight(-position.x, position.z), position.z);

    [Py(Doc = "Adds a track or replaces its points. Without data, the track is read from the file that its name specifies.")]
    public bool AddTrack(string name, BorrowedRef data = default) => surface is not null && tracks.AddTrack(name, data);

    [Py(Doc = "Does the same as AddTrack.")]
    public bool GetTrackPoint(string name, BorrowedRef data = default) => AddTrack(name, data);
}
