using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Animation;

/// <summary>
/// A level of detail of a skinned mesh, and the GPU memory for its transformed vertices. The vertices are only updated while this
/// level is drawn.
/// </summary>
sealed unsafe class SkinnedForm
{
    /// <summary>
    /// The number of frames for which a level of detail is updated after it was last drawn. It is above 1, because distant
    /// shadows are not drawn in every frame.
    /// </summary>
    const int FramesExpected = 4;

    static readonly VertexLayout plain = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Normal, GraphicsFormat.R32G32B32_SFloat)
    );
    static readonly VertexLayout full = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Normal, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Tangent, GraphicsFormat.R32G32B32A32_SFloat)
    );

    readonly Mesh source;
    readonly Action<SkinnedForm> write;
    byte* target;
    int drawnIn = int.MinValue;
    int writtenIn = -1;

    /// <param name="write">The callback that transforms the vertices immediately.</param>
    public SkinnedForm(Mesh source, Action<SkinnedForm> write)
    {
        (this.source, this.write) = (source, write);
        Vertices = SkinnedVertices.Of(source);
        if (source.coarser is { isReadable: true } next && next.Exists() && next.bindposes.Length == Vertices.BoneCount)
            Coarser = new(next, write);
        Mesh = new(Vertices.HasTangents ? full : plain, source)
        {
            keepsVertices = true,
            bounds = source.bounds,
            coarser = Coarser?.Mesh,
            drawing = NoteDrawing,
        };
    }

    public SkinnedForm? Coarser { get; }
    public SkinnedVertices Vertices { get; }
    public StreamMesh Mesh { get; }
    public bool IsStale { get; set; } = true;
    public bool WasJustDrawn => drawnIn >= Time.frameCount - 1;

    /// <summary>Gets whether the source mesh is unchanged.</summary>
    public bool IsCurrent => source.Exists() && Vertices.IsOf(source);

    /// <summary>
    /// Marks the vertices as outdated because bones have moved, and prepares memory if the level of detail is likely to be drawn.
    /// </summary>
    public void Begin()
    {
        IsStale = true;
        if (drawnIn >= Time.frameCount - FramesExpected)
            TakeMemory();
    }

    /// <summary>Allocates memory for the vertices of this frame.</summary>
    public void TakeMemory()
    {
        // The last written vertices are older than the previous frame and must not be used for motion vectors.
        if (writtenIn < Time.frameCount - 1)
            Take(0);
        target = Take(Vertices.Count);
        writtenIn = Time.frameCount;
    }

    /// <summary>Transforms the vertices if memory has been allocated for them.</summary>
    public void Write(Matrix4x4* bones)
    {
        if (target is null)
            return;
        Skin.Write(Vertices, bones, target);
        target = null;
        IsStale = false;
    }

    /// <param name="isMirrored">Whether the matrices mirror the mesh, so that its triangles must be reversed.</param>
    public void Bake(Mesh into, Matrix4x4[] matrices, bool isMirrored)
    {
        var skinned = new byte[Vertices.Count * (Vertices.HasTangents ? Skin.FullSize : Skin.PlainSize)];
        fixed (Matrix4x4* bones = matrices)
        fixed (byte* to = skinned)
            Skin.Write(Vertices, bones, to);
        Fill(into, skinned, isMirrored);
    }

    void Fill(Mesh into, ReadOnlySpan<byte> skinned, bool isMirrored)
    {
        var places = new Vector3[Vertices.Count];
        var normals = new Vector3[Vertices.Count];
        var tangents = new Vector4[Vertices.HasTangents ? Vertices.Count : 0];
        for (int i = 0; i < places.Length; i++)
        {
            var vertex = skinned[(i * skinned.Length / places.Length)..];
            places[i] = MemoryMarshal.Read<Vector3>(vertex);
            normals[i] = MemoryMarshal.Read<Vector3>(vertex[12..]);
            if (tangents.Length > 0)
                tangents[i] = MemoryMarshal.Read<Vector4>(vertex[24..]);
        }
        into.Clear();
        into.vertices = places;
        into.normals = normals;
        into.tangents = tangents;
        into.colors = source.colors;
        for (int channel = 0; channel < 4; channel++)
            into.SetUVs(channel, source.GetUVs(channel));
        into.subMeshCount = source.subMeshCount;
        for (int i = 0; i < source.subMeshCount; i++)
            into.SetIndices(source.GetTriangles(i), source.GetTopology(i), i);
        if (isMirrored)
            into.TurnInsideOut();
    }

    void NoteDrawing()
    {
        drawnIn = Time.frameCount;
        if (IsStale && Mesh.Exists())
            write(this);
    }

    byte* Take(int count) =>
        Vertices.HasTangents ? Start(Mesh.WriteVertices<FullVertex>(count)) : Start(Mesh.WriteVertices<PlainVertex>(count));

    /// <summary>Returns the address of GPU memory. The garbage collector does not move this memory.</summary>
    static byte* Start<T>(Span<T> memory)
        where T : unmanaged => (byte*)Unsafe.AsPointer(ref MemoryMarshal.GetReference(memory));

    [StructLayout(LayoutKind.Sequential, Size = Skin.PlainSize)]
    struct PlainVertex;

    [StructLayout(LayoutKind.Sequential, Size = Skin.FullSize)]
    struct FullVertex;
}
