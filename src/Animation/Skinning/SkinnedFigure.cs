using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Animation;

/// <summary>
/// The mesh of a <see cref="SkinnedMeshRenderer"/> at work: what the bones do to its vertices, and the device memory that these are
/// written to. The work on the vertices may run on any thread, between <see cref="Begin"/> and <see cref="End"/>.
/// </summary>
sealed unsafe class SkinnedFigure
{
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
    readonly SkinnedVertices vertices;
    readonly BonePalette palette;
    readonly Transform renderer;
    byte* target;
    Bounds reach;
    int followedIn = -1;
    int seenIn = -1;
    bool isStale = true;

    public SkinnedFigure(SkinnedMeshRenderer renderer, Mesh source, Transform?[] bones)
    {
        (this.renderer, this.source) = (renderer.transform, source);
        vertices = SkinnedVertices.Of(source);
        palette = new(renderer, source, bones);
        Mesh = new(vertices.HasTangents ? full : plain, source) { keepsVertices = true, bounds = source.bounds };
    }

    public StreamMesh Mesh { get; }

    /// <summary>False when the mesh has changed since.</summary>
    public bool IsCurrent => source.Exists() && vertices.IsOf(source);

    /// <summary>Looks where the bones are now. When they have moved, the answer is that there is work to do.</summary>
    public bool Begin()
    {
        followedIn = Time.frameCount;
        if (!palette.Follow())
            return false;
        isStale = true;
        // Whoever was seen in the last frame will most likely be seen in this one.
        if (seenIn >= Time.frameCount - 1)
            TakeMemory();
        return true;
    }

    public void Work()
    {
        palette.Compute();
        reach = vertices.Reach(palette.Matrices);
        if (target is null)
            return;
        Skin.Write(vertices, palette.Matrices, target);
        isStale = false;
    }

    public void End()
    {
        target = null;
        // With room to spare, so that it need not change in every frame.
        if (
            Mesh.bounds.Contains(reach.min)
            && Mesh.bounds.Contains(reach.max)
            && Mesh.bounds.size.sqrMagnitude < reach.size.sqrMagnitude * 2f
        )
            return;
        Mesh.bounds = new(reach.center, reach.size * 1.2f);
    }

    /// <summary>A camera is about to draw the figure. The answer is true once a frame.</summary>
    public bool Show()
    {
        bool isFirst = seenIn != Time.frameCount;
        seenIn = Time.frameCount;
        if (followedIn != Time.frameCount)
            Begin();
        if (isStale)
        {
            if (target is null)
                TakeMemory();
            Work();
            target = null;
        }
        return isFirst;
    }

    /// <summary>Makes a plain mesh of the pose, in the space of the renderer's object without its scale.</summary>
    public void Bake(Mesh into)
    {
        palette.Follow();
        isStale = true;
        var matrices = new Matrix4x4[vertices.BoneCount + 1];
        var toObject = Matrix4x4.TRS(renderer.position, renderer.rotation, Vector3.one).inverse;
        matrices[^1] = toObject * renderer.World;
        palette.Compute(toObject, matrices);
        var skinned = new byte[vertices.Count * (vertices.HasTangents ? Skin.FullSize : Skin.PlainSize)];
        fixed (Matrix4x4* bones = matrices)
        fixed (byte* to = skinned)
            Skin.Write(vertices, bones, to);
        Fill(into, skinned);
    }

    void Fill(Mesh into, ReadOnlySpan<byte> skinned)
    {
        var places = new Vector3[vertices.Count];
        var normals = new Vector3[vertices.Count];
        var tangents = new Vector4[vertices.HasTangents ? vertices.Count : 0];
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
    }

    void TakeMemory()
    {
        if (vertices.HasTangents)
            target = Start(Mesh.WriteVertices<FullVertex>(vertices.Count));
        else
            target = Start(Mesh.WriteVertices<PlainVertex>(vertices.Count));
    }

    /// <summary>The memory is the device's and stays where it is.</summary>
    static byte* Start<T>(Span<T> memory)
        where T : unmanaged => (byte*)Unsafe.AsPointer(ref MemoryMarshal.GetReference(memory));

    [StructLayout(LayoutKind.Sequential, Size = Skin.PlainSize)]
    struct PlainVertex;

    [StructLayout(LayoutKind.Sequential, Size = Skin.FullSize)]
    struct FullVertex;
}
