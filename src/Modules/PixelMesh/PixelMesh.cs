using Interpreter.Binding;
using Modules.PixelMesh.Data;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>
/// A script's mesh. It has no ground and no units until a map is loaded. Until then, the functions of the module have no effect
/// and return default values such as False or 0.
/// </summary>
[PyType("vosk_pixel_mesh.PixelMesh")]
public sealed partial class PixelMesh
{
    internal PixelMeshData? Data { get; private set; }
    internal MoveSystem? Moves { get; private set; }
    internal GadgetSystem? Gadgets { get; private set; }
    internal TrackManager? Tracks { get; private set; }

    [Py]
    public PixelMesh() { }

    [Py(Doc = "Loads a map from a file. All meshes share it. Returns False if the file cannot be loaded.")]
    public bool Init(string path) => SetMap(PixelMeshDataManager.Load(path));

    [Py(Doc = "Loads a map from bytes under a name. If a map with this name is already loaded, the data is ignored.")]
    public bool InitByData(string name, ReadOnlySpan<byte> data) => SetMap(PixelMeshDataManager.Load(name, data));

    [Py(Doc = "Moves the units. The time since the last call is in milliseconds.")]
    public void Update(long delta) => Moves?.Update(MovementMath.ClampDeltaTime(delta));

    bool SetMap(PixelMeshDataOrigin? map)
    {
        if (map is null)
            return false;
        Data = new(map);
        Gadgets = new(Data);
        Tracks = new();
        Moves = new(Data, Tracks);
        return true;
    }
}
