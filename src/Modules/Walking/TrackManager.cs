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
    /// Adds a track, or replaces its points. Without data (null, None or empty) the name of a new track is also the file that
    /// it is read from. Data is the content of such a file, or a text with the file's path.
    /// </summary>
    /// <returns>False when there are no points to be had.</returns>
    public bool AddTrack(string name, BorrowedRef data)
    {
        ReadOnlySpan<byte> bytes = data.IsNull || data == Known.None ? default : FromPython.TextOrBytes(data);
        Vector3[]? points =
            bytes.IsEmpty ? (tracks.ContainsKey(name) ? null : ReadFile(name))
            : Parse(bytes) is { } parsed ? parsed
            : Kinds.Is(data, TypeFlags.StringSubclass) ? ReadFile(FromPython.String(data))
            : null;
        if (points is null)
            return false;
        tracks[name] = points;
        return true;
    }

    public void DeleteTrack(string name) => tracks.Remove(name);

    public Vector3[]? GetTrack(string name) => tracks.GetValueOrDefault(name);

    static Vector3[]? ReadFile(string path) => DataFile.Read(path) is { } bytes ? Parse(bytes) : null;

    /// <summary>The number of points, 32 bits, and x, y and z of each as floats. Null when points are missing or nowhere.</summary>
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
        return Ground.ArePlaces(points) ? points.ToArray() : null;
    }
}
