using System.Buffers.Binary;
using Engine;

namespace VoskEngine;

/// <summary>
/// The bend of a line as it is stored with an effect: how far its ends are apart, then its points, of which the first lies at the
/// origin and the last on +x.
/// </summary>
static class LineTrack
{
    /// <summary>Lays the points between two ends. The bend follows the direction on the ground and grows with the distance there.</summary>
    public static void Lay(ReadOnlySpan<byte> track, ref int at, Vector3 start, Vector3 end, List<Vector3> points)
    {
        float length = ReadFloat(track, ref at);
        int count = BinaryPrimitives.ReadInt32LittleEndian(track[at..]);
        // A number for each point comes first that nobody needs.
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
