using System.Buffers.Binary;
using Engine;

namespace VoskEngine;

/// <summary>
/// Reads the shape of a line as it is stored in effects: the distance between its ends, followed by its points. The first point
/// is at the origin and the last one on the positive x axis.
/// </summary>
static class LineShapeReader
{
    /// <summary>
    /// Adds the points of a line between two positions to a list. The shape is rotated and scaled to match the horizontal
    /// direction and distance.
    /// </summary>
    public static void AddPoints(ReadOnlySpan<byte> track, ref int offset, Vector3 start, Vector3 end, List<Vector3> points)
    {
        float length = ReadFloat(track, ref offset);
        int count = BinaryPrimitives.ReadInt32LittleEndian(track[offset..]);
        // Skip one unused value per point.
        offset += 4 + 4 * count;
        var direction = new Vector3(end.x - start.x, 0f, end.z - start.z);
        float scale = length > 0f ? direction.magnitude / length : 0f;
        var rotation = Quaternion.AngleAxis(-Vector3.SignedAngle(direction.normalized, Vector3.right, Vector3.up), Vector3.up);
        for (int i = 0; i < count; i++)
        {
            var point = new Vector3(ReadFloat(track, ref offset), ReadFloat(track, ref offset), ReadFloat(track, ref offset));
            points.Add(start + rotation * point * scale);
        }
    }

    static float ReadFloat(ReadOnlySpan<byte> track, ref int offset)
    {
        offset += 4;
        return BinaryPrimitives.ReadSingleLittleEndian(track[(offset - 4)..]);
    }
}
