using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Animation;

/// <summary>
/// A level of detail of a skinned mesh, and the GPU memory for its transformed vertices. The vertices are only updated while this
/// level is drawn.
/// </summary>
sealed unsafe class SkinnedMeshLevel
{
    /// <summary>
    /// The number of frames for which a level of detail is updated after it was last drawn. It is above 1, because distant
    /// shadows are not drawn in every frame.
    /// </summary>
    const int UpdatedFrames = 4;

    static readonly VertexLayout layoutWithoutTangents = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Normal, GraphicsFormat.R32G32B32_SFloat)
    );
    static readonly VertexLayout layoutWithTangents = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Normal, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Tangent, GraphicsFormat.R32G32B32A32_SFloat)
    );

    readonly Mesh source;
    readonly Action<SkinnedMeshLevel> transformNow;
    byte* target;
    int drawnFrame = int.MinValue;
    int writtenFrame = -1;

    /// <param name="transformNow">The callback that transforms the vertices immediately.</param>
    public SkinnedMeshLevel(Mesh source, Action<SkinnedMeshLevel> transformNow)
    {
        (this.source, this.transformNow) = (source, transformNow);
        Vertices = SkinnedVertices.Get(source);
        if (source.coarser is { isReadable: true } next && next.Exists() && next.bindposes.Length == Vertices.BoneCount)
            Coarser = new(next, transformNow);
        Mesh = new(Vertices.HasTangents ? layoutWithTangents : layoutWithoutTangents, source)
        {
            keepsVertices = true,
            bounds = source.bounds,
            coarser = Coarser?.Mesh,
            beforeDraw = OnDrawing,
        };
    }

    public SkinnedMeshLevel? Coarser { get; }
    public SkinnedVertices Vertices { get; }
    public StreamMesh Mesh { get; }
    public bool IsOutdated { get; set; } = true;
    public bool WasDrawnRecently => drawnFrame >= Time.frameCount - 1;

    /// <summary>Gets whether the source mesh is unchanged.</summary>
    public bool IsCurrent => source.Exists() && Vertices.Matches(source);

    /// <summary>
    /// Marks the vertices as outdated because bones have moved, and prepares memory if the level of detail is likely to be drawn.
    /// </summary>
    public void Begin()
    {
        IsOutdated = true;
        if (drawnFrame >= Time.frameCount - UpdatedFrames)
            AllocateVertices();
    }

    /// <summary>Allocates memory for the vertices of this frame.</summary>
    public void AllocateVertices()
    {
        // The last written vertices are older than the previous frame and must not be used for motion vectors.
        if (writtenFrame < Time.frameCount - 1)
            Allocate(0);
        target = Allocate(Vertices.Count);
        writtenFrame = Time.frameCount;
    }

    /// <summary>Transforms the vertices if memory has been allocated for them.</summary>
    public void Write(Matrix4x4* bones)
    {
        if (target is null)
            return;
        VertexSkinner.Write(Vertices, bones, target);
        target = null;
        IsOutdated = false;
    }

    /// <param name="isMirrored">Whether the matrices mirror the mesh, so that its triangles must be reversed.</param>
    public void Bake(Mesh result, Matrix4x4[] matrices, bool isMirrored)
    {
        var skinnedVertices = new byte[
            Vertices.Count * (Vertices.HasTangents ? VertexSkinner.SizeWithTangent : VertexSkinner.SizeWithoutTangent)
        ];
        fixed (Matrix4x4* bones = matrices)
        fixed (byte* vertices = skinnedVertices)
            VertexSkinner.Write(Vertices, bones, vertices);
        FillMesh(result, skinnedVertices, isMirrored);
    }

    void FillMesh(Mesh result, ReadOnlySpan<byte> skinnedVertices, bool isMirrored)
    {
        var positions = new Vector3[Vertices.Count];
        var normals = new Vector3[Vertices.Count];
        var tangents = new Vector4[Vertices.HasTangents ? Vertices.Count : 0];
        for (int i = 0; i < positions.Length; i++)
        {
            var vertex = skinnedVertices[(i * skinnedVertices.Length / positions.Length)..];
            positions[i] = MemoryMarshal.Read<Vector3>(vertex);
            normals[i] = MemoryMarshal.Read<Vector3>(vertex[12..]);
            if (tangents.Length > 0)
                tangents[i] = MemoryMarshal.Read<Vector4>(vertex[24..]);
        }
        result.Clear();
        result.vertices = positions;
        result.normals = normals;
        result.tangents = tangents;
        result.colors = source.colors;
        for (int channel = 0; channel < 4; channel++)
            result.SetUVs(channel, source.GetUVs(channel));
        result.subMeshCount = source.subMeshCount;
        for (int i = 0; i < source.subMeshCount; i++)
            result.SetIndices(source.GetTriangles(i), source.GetTopology(i), i);
        if (isMirrored)
            result.ReverseWinding();
    }

    void OnDrawing()
    {
        drawnFrame = Time.frameCount;
        if (IsOutdated && Mesh.Exists())
            transformNow(this);
    }

    byte* Allocate(int count) =>
        Vertices.HasTangents
            ? GetAddress(Mesh.WriteVertices<FullVertex>(count))
            : GetAddress(Mesh.WriteVertices<PlainVertex>(count));

    /// <summary>Returns the address of GPU memory. The garbage collector does not move this memory.</summary>
    static byte* GetAddress<T>(Span<T> memory)
        where T : unmanaged => (byte*)Unsafe.AsPointer(ref MemoryMarshal.GetReference(memory));

    [StructLayout(LayoutKind.Sequential, Size = VertexSkinner.SizeWithoutTangent)]
    struct PlainVertex;

    [StructLayout(LayoutKind.Sequential, Size = VertexSkinner.SizeWithTangent)]
    struct FullVertex;
}
