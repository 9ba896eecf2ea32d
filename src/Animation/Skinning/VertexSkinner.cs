/*
 * Skins vertices on the CPU. Write goes through the source vertices in order, blends the four bone
 * matrices of each one by weight, and stores position, normal and optional tangent as tightly
 * packed floats. BlendMatrices picks a 512-bit or 256-bit path, and both return the columns that
 * transform the vertex. The caller must supply one matrix more than there are bones, because
 * vertices without a bone and unused weight slots refer to the last one.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>Transforms vertices with the matrices of their bones.</summary>
static unsafe class VertexSkinner
{
    /// <summary>The size in bytes of a vertex with position and normal. A tangent adds 16 bytes.</summary>
    public const int SizeWithoutTangent = 24;
    public const int SizeWithTangent = 40;

    /// <summary>
    /// Allocates memory for matrices that is aligned to their size, because reading unaligned matrices takes twice as long. The
    /// matrices are valid as long as the returned array is referenced.
    /// </summary>
    public static float[] AllocateMatrices(int matrices, out Matrix4x4* first)
    {
        // One spare matrix (16 floats, 64 bytes) leaves room to move the start up to an aligned
        // address. Pinning keeps that address valid.
        float[] memory = GC.AllocateArray<float>((matrices + 1) * 16, pinned: true);
        nint start = (nint)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(memory));
        // Addition binds tighter than &, so this rounds up to a multiple of 64: an address ending
        // in 0x10 becomes one ending in 0x40, skipping 48 bytes.
        first = (Matrix4x4*)(start + 63 & ~63);
        return memory;
    }

    /// <summary>Transforms all vertices and writes them to the target one after another.</summary>
    public static void Write(SkinnedVertices source, Matrix4x4* bones, byte* target)
    {
        SkinnedVertices.Vertex* vertex = source.Vertices;
        Vector4* tangent = source.Tangents;
        int size = tangent is null ? SizeWithoutTangent : SizeWithTangent;
        // Each 12-byte value is written with 16 bytes, and the next value overwrites the excess. For the last vertex, this would
        // exceed the buffer.
        for (SkinnedVertices.Vertex* last = vertex + source.Count - 1; vertex < last; vertex++, target += size)
        {
            MatrixColumns matrix = BlendMatrices(vertex, bones);
            (matrix.TransformDirection(vertex->Position) + matrix.Translation).Store((float*)target);
            // Must follow the position, whose 16-byte store spills into bytes 12 to 15. This store
            // in turn spills into bytes 24 to 27, which the tangent or the next vertex then
            // overwrites.
            matrix.TransformDirection(vertex->Normal).Store((float*)(target + 12));
            if (tangent is null)
                continue;
            // The tangent's w is copied unchanged. These 16 bytes fill the vertex exactly up to
            // byte 40.
            matrix.TransformDirection(*(Vector3*)tangent).WithElement(3, tangent->w).Store((float*)(target + 24));
            tangent++;
        }
        // With three vertices, the loop writes two and leaves the pointers at the third. With
        // none, there is nothing to read or write.
        if (source.Count > 0)
            WriteLast(vertex, tangent, BlendMatrices(vertex, bones), (Vector3*)target);
    }

    static void WriteLast(SkinnedVertices.Vertex* vertex, Vector4* tangent, MatrixColumns matrix, Vector3* target)
    {
        target[0] = ToVector3(matrix.TransformDirection(vertex->Position) + matrix.Translation);
        target[1] = ToVector3(matrix.TransformDirection(vertex->Normal));
        if (tangent is null)
            return;
        target[2] = ToVector3(matrix.TransformDirection(*(Vector3*)tangent));
        *(float*)(target + 3) = tangent->w;
    }

    /// <summary>
    /// Keeps the first 12 bytes and drops the fourth float.
    /// </summary>
    static Vector3 ToVector3(Vector128<float> value) => Unsafe.As<Vector128<float>, Vector3>(ref value);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static MatrixColumns BlendMatrices(SkinnedVertices.Vertex* vertex, Matrix4x4* bones) =>
        Vector512.IsHardwareAccelerated ? Blend512(vertex, bones) : Blend256(vertex, bones);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static MatrixColumns Blend512(SkinnedVertices.Vertex* vertex, Matrix4x4* bones)
    {
        float* weights = (float*)&vertex->Weights;
        ushort* boneIndices = (ushort*)&vertex->Bones;
        // Unused slots have weight 0 but are still loaded, so their index must be valid too. The
        // weights add up to 1: translations of 2 and 6 weighted 0.75 and 0.25 give 3.
        var sum = Vector512.Load((float*)(bones + boneIndices[0])) * Vector512.Create(weights[0]);
        sum = Vector512.MultiplyAddEstimate(Vector512.Load((float*)(bones + boneIndices[1])), Vector512.Create(weights[1]), sum);
        sum = Vector512.MultiplyAddEstimate(Vector512.Load((float*)(bones + boneIndices[2])), Vector512.Create(weights[2]), sum);
        sum = Vector512.MultiplyAddEstimate(Vector512.Load((float*)(bones + boneIndices[3])), Vector512.Create(weights[3]), sum);
        return new(sum.GetLower(), sum.GetUpper());
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static MatrixColumns Blend256(SkinnedVertices.Vertex* vertex, Matrix4x4* bones)
    {
        float* weights = (float*)&vertex->Weights;
        ushort* boneIndices = (ushort*)&vertex->Bones;
        float* bone = (float*)(bones + boneIndices[0]);
        var weight = Vector256.Create(weights[0]);
        // The left half holds the first two columns, the right half, 8 floats further, the other
        // two.
        var left = Vector256.Load(bone) * weight;
        var right = Vector256.Load(bone + 8) * weight;
        for (int i = 1; i < 4; i++)
        {
            bone = (float*)(bones + boneIndices[i]);
            weight = Vector256.Create(weights[i]);
            left = Vector256.MultiplyAddEstimate(Vector256.Load(bone), weight, left);
            right = Vector256.MultiplyAddEstimate(Vector256.Load(bone + 8), weight, right);
        }
        return new(left, right);
    }

    /// <summary>A matrix as columns.</summary>
    readonly struct MatrixColumns(Vector256<float> left, Vector256<float> right)
    {
        readonly Vector128<float> x = left.GetLower();
        readonly Vector128<float> y = left.GetUpper();
        readonly Vector128<float> z = right.GetLower();

        public Vector128<float> Translation { get; } = right.GetUpper();

        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        public Vector128<float> TransformDirection(Vector3 v)
        {
            // Leaves out the translation, which callers add for positions only.
            var sum = x * Vector128.Create(v.x);
            sum = Vector128.MultiplyAddEstimate(y, Vector128.Create(v.y), sum);
            return Vector128.MultiplyAddEstimate(z, Vector128.Create(v.z), sum);
        }
    }
}
