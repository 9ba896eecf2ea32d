using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.Walking;

/// <summary>The tracks of a mesh: named lists of points for units to follow.</summary>
sealed class TrackManager
{
    readonly Dictionary<string, Vector3[]> tracks = [];

    /// <summary>
    /// Adds a track or replaces its points. The data is the content of a track file, or a text with the path of such a file.
    /// Without data (null, None or empty), a new track is read from the file that its name specifies.
    /// </summary>
    /// <returns>False if no points could be read, or if the track already exists and no data was passed.</returns>
    public bool AddTrack(string name, BorrowedRef data)
    {
        ReadOnlySpan<byte> bytes = data.IsNull || data == Builtins.None ? default : FromPython.TextOrBytes(data);
        Vector3[]? points =
            bytes.IsEmpty ? (tracks.ContainsKey(name) ? null : ReadFile(name))
            : Parse(bytes) is { } parsedPoints ? parsedPoints
            : TypeChecks.Is(data, TypeFlags.StringSubclass) ? ReadFile(FromPython.String(data))
            : null;
        if (points is null)
            return false;
        tracks[name] = points;
        return true;
    }

    public void DeleteTrack(string name) => tracks.Remove(name);

    public Vector3[]? GetTrack(string name) => tracks.GetValueOrDefault(name);

    static Vector3[]? ReadFile(string path) => DataFile.Read(path) is { } bytes ? Parse(bytes) : null;

    /// <summary>
    /// Parses the content of a track file: the number of points in 32 bits, then x, y and z of each point as floats. Returns null
    /// if points are missing or invalid.
    /// </summary>
    static Vector3[]? Parse(ReadOnlySpan<byte> data)
    {
        const int CountSize = 4,
            PointSize = 12;
        if (data.Length < CountSize)
            return null;
        uint count = BinaryPrimitives.ReadUInt32LittleEndian(data);
        data = data[CountSize..];
        if (count > data.Length / PointSize)
            return null;
        var points = MemoryMarshal.Cast<byte, Vector3>(data[..((int)count * PointSize)]);
        return MovementMath.AreValidPositions(points) ? points.ToArray() : null;
    }
}
