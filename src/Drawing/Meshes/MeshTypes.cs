/*
 * Defines how indices form primitives, how wide they are stored, and which bones move a vertex.
 */
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// IndexRange.GetPrimitiveType maps each value to OpenGL and throws for others, so a new topology
/// needs a case there.
/// </summary>
[ScriptApi]
public enum MeshTopology
{
    Triangles = 0,
    Lines = 3,
    LineStrip = 4,
    Points = 5,
}

/// <summary>
/// UInt16 is only a preference, because MeshBuffers.Upload switches to 32 bits above 65536
/// vertices.
/// </summary>
[ScriptApi]
public enum IndexFormat
{
    UInt16 = 0,
    UInt32 = 1,
}

/// <summary>Up to four bones that move a vertex, with their weights.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct BoneWeight
{
    public float weight0,
        weight1,
        weight2,
        weight3;
    public int boneIndex0,
        boneIndex1,
        boneIndex2,
        boneIndex3;

    internal BoneWeight(Vector4 weights, BoneIndices bones)
    {
        (weight0, weight1, weight2, weight3) = (weights.x, weights.y, weights.z, weights.w);
        (boneIndex0, boneIndex1, boneIndex2, boneIndex3) = (bones.A, bones.B, bones.C, bones.D);
    }

    internal readonly Vector4 Weights => new(weight0, weight1, weight2, weight3);
    internal readonly BoneIndices Bones => new(boneIndex0, boneIndex1, boneIndex2, boneIndex3);
}

readonly record struct BoneIndices(int A, int B, int C, int D);
