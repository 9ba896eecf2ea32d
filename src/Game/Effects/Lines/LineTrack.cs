using System.Buffers.Binary;
using Engine;

namespace VoskEngine;

/// <summary>
/// Reads the shape of a line as it is stored in effects: the distance between its ends, followed by its points. The first point
/// is at the origin and the last one on the positive x axis.
/// </summary>
static class LineTrack
{
    /// <summary>
    /// Adds the points of a line between two positions to a list. The shape is rotated and scaled to match the horizontal
    /// direction and distance.
    /// </summary>
    public static void Lay(ReadOnlySpan<byte> track, ref int at, Vector3 start, Vector3 end, List<Vector3> points)
    {
        float length = ReadFloat(track, ref at);
        int count = BinaryPrimitives.ReadInt32LittleEndian(track[at..]);
        // Skip one unused value per point.
        at += 4 + 4 * count;
        var way = new Vector3(end.x - start.x, 0f, end.z - start.z);
        float scale = length > 0f ? way.magnitude / length : 0f;
        var turn = Quaternion.AngleAxis(-Vector3.SignedAngle(way.normalized, Vector3.right, Vector3.up), Vector3.up);
        for (int i = 0; i < count; i++)
        {
            var point = new Vector3(ReadFloat(track, ref at), ReadFloat(track, ref at), ReadFloat(track, ref at));
            points.Add(start + turn * point * scale);
        }
    }

    static float ReadFloat(ReadOnlySpan<byte> track, ref int at)
    {
        at += 4;
        return BinaryPrimitives.ReadSingleLittleEndian(track[(at - 4)..]);
    }
}
