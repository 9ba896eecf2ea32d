using System.Runtime.InteropServices;
using Engine.Rendering;

namespace Engine;

/// <summary>
/// Vertices and the triangles between them, in one or more sub-meshes. What the program sets reaches the device at the
/// next draw, or at once with <see cref="UploadMeshData"/>, which can also drop the program's copy. Arrays are copied in
/// both directions.
/// </summary>
[ScriptApi]
public sealed class Mesh : MeshBase, IOwnForm
{
    readonly MeshBuffers buffers = new();
    VertexChannels? channels = new();
    readonly List<SubMesh> subMeshes = [new()];
    bool changed = true;
    Bounds? knownBounds;

    public int vertexCount { get; private set; }

    /// <summary>
    /// The same thing with fewer triangles, in as many parts. It is drawn from afar where the picture is to cost little, and can have a
    /// coarser one in turn.
    /// </summary>
    public Mesh? coarser
    {
        get => (Mesh?)Coarser;
        set
        {
            for (Mesh? at = value; at is not null; at = at.coarser)
                if (at == this)
                    throw new ArgumentException("a mesh cannot be coarser than itself", nameof(value));
            Coarser = value;
        }
    }

    /// <summary>
    /// From which share of the usual distance on the coarser mesh is drawn: less than 1 for small things, whose details are lost sooner.
    /// </summary>
    public float coarserFrom
    {
        get => CoarserFrom;
        set => CoarserFrom = value;
    }

    /// <summary>Grows with every change, for those who keep something that they have made of the mesh.</summary>
    [NoVAzaviz]
    public int version { get; private set; }
    public bool isReadable => channels is not null;

    public override int subMeshCount
    {
        get => subMeshes.Count;
        set
        {
            ArgumentOutOfRangeException.ThrowIfNegativeOrZero(value);
            Limits.SubMeshes.Check(value);
            Change();
            ShapeChanged();
            while (subMeshes.Count > value)
                subMeshes.RemoveAt(subMeshes.Count - 1);
            while (subMeshes.Count < value)
                subMeshes.Add(new());
        }
    }

    /// <summary>Whether indices take two or four bytes on the device; a large mesh takes four in any case.</summary>
    public IndexFormat indexFormat { get; set; }

    /// <summary>The box around the vertices, in the mesh's own space. One that is set stays until the vertices change.</summary>
    public override Bounds bounds
    {
        get => knownBounds ??= Readable.Bounds();
        set
        {
            knownBounds = value;
            ShapeChanged();
        }
    }

    /// <summary>Another number of vertices clears everything else.</summary>
    public Vector3[] vertices
    {
        get => Readable.Get<Vector3>(VertexChannels.Position);
        set
        {
            if (value.Length != vertexCount)
                Clear();
            vertexCount = value.Length;
            Set<Vector3>(VertexChannels.Position, value);
            knownBounds = null;
            ShapeChanged();
        }
    }

    public Vector3[] normals
    {
        get => Readable.Get<Vector3>(VertexChannels.Normal);
        set => Set<Vector3>(VertexChannels.Normal, value);
    }

    /// <summary>Direction of the texture's u axis; w is -1 where the v axis is mirrored, else 1.</summary>
    public Vector4[] tangents
    {
        get => Readable.Get<Vector4>(VertexChannels.Tangent);
        set => Set<Vector4>(VertexChannels.Tangent, value);
    }

    /// <summary>One colour a vertex, kept as floats and never clamped.</summary>
    public Color[] colors
    {
        get => Readable.Get<Color>(VertexChannels.Color);
        set => Set<Color>(VertexChannels.Color, value);
    }

    public Vector2[] uv
    {
        get => Readable.Get<Vector2>(VertexChannels.FirstUV);
        set => SetUVs(0, value);
    }

    public Vector2[] uv2
    {
        get => Readable.Get<Vector2>(VertexChannels.FirstUV + 1);
        set => SetUVs(1, value);
    }

    public Vector2[] uv3
    {
        get => Readable.Get<Vector2>(VertexChannels.FirstUV + 2);
        set => SetUVs(2, value);
    }

    public Vector2[] uv4
    {
        get => Readable.Get<Vector2>(VertexChannels.FirstUV + 3);
        set => SetUVs(3, value);
    }

    public BoneWeight[] boneWeights
    {
        get
        {
            Vector4[] weights = Readable.Get<Vector4>(VertexChannels.BoneWeights);
            BoneIndices[] bones = Readable.Get<BoneIndices>(VertexChannels.BoneIndices);
            var result = new BoneWeight[weights.Length];
            for (int i = 0; i < result.Length; i++)
                result[i] = new(weights[i], bones[i]);
            return result;
        }
        set
        {
            Set<Vector4>(VertexChannels.BoneWeights, Array.ConvertAll(value, b => b.Weights));
            Set<BoneIndices>(VertexChannels.BoneIndices, Array.ConvertAll(value, b => b.Bones));
        }
    }

    /// <summary>For each bone, from the mesh's space to that of the bone in the pose that the vertices are given in.</summary>
    public Matrix4x4[] bindposes
    {
        get;
        set
        {
            field = value;
            version++;
        }
    } = [];

    /// <summary>The triangles of all sub-meshes; setting them leaves one sub-mesh.</summary>
    public int[] triangles
    {
        get
        {
            var all = new List<int>();
            foreach (SubMesh subMesh in subMeshes)
                if (subMesh.Topology == MeshTopology.Triangles)
                    all.AddRange(subMesh.Indices);
            return [.. all];
        }
        set
        {
            subMeshCount = 1;
            SetTriangles(value, 0);
        }
    }

    /// <summary>Texture coordinates with two components, channels 0 to 7.</summary>
    public void SetUVs(int channel, Vector2[] values) => Set<Vector2>(UVChannel(channel), values);

    public void SetUVs(int channel, Vector3[] values) => Set<Vector3>(UVChannel(channel), values);

    public void SetUVs(int channel, Vector4[] values) => Set<Vector4>(UVChannel(channel), values);

    /// <summary>Texture coordinates filled up with zeros.</summary>
    public Vector4[] GetUVs(int channel) => Readable.Get<Vector4>(UVChannel(channel));

    public int[] GetTriangles(int subMesh) => [.. subMeshes[subMesh].Indices];

    public void SetTriangles(int[] triangles, int subMesh) => SetIndices(triangles, MeshTopology.Triangles, subMesh);

    public void SetIndices(int[] indices, MeshTopology topology, int subMesh)
    {
        if (!Enum.IsDefined(topology))
            throw new ArgumentException($"{this}: there is no topology {topology}", nameof(topology));
        foreach (int index in indices)
            if ((uint)index >= (uint)vertexCount)
                throw new ArgumentException($"{this}: index {index} with {vertexCount} vertices", nameof(indices));
        Change();
        subMeshes[subMesh] = new(MemoryMarshal.AsBytes(indices.AsSpan()).ToArray(), topology);
    }

    /// <summary>Turns the triangles round, and the texture's side with them, as it has to be once the vertices have been mirrored.</summary>
    [NoVAzaviz]
    public void TurnInsideOut()
    {
        tangents = Array.ConvertAll(tangents, tangent => tangent with { w = -tangent.w });
        for (int i = 0; i < subMeshCount; i++)
            if (GetTopology(i) == MeshTopology.Triangles)
                SetTriangles([.. GetTriangles(i).Reverse()], i);
    }

    public int GetIndexCount(int subMesh) => subMeshes[subMesh].Count;

    public MeshTopology GetTopology(int subMesh) => subMeshes[subMesh].Topology;

    /// <summary>Normals from the triangles, smooth wherever these share vertices.</summary>
    public void RecalculateNormals() => normals = MeshMaths.Normals(vertices, triangles);

    /// <summary>Tangents from normals and, where there are any, texture coordinates.</summary>
    public void RecalculateTangents() => tangents = MeshMaths.Tangents(vertices, normals, uv, triangles);

    public void RecalculateBounds() => bounds = Readable.Bounds();

    public void Clear()
    {
        Change();
        channels = new();
        for (int i = 0; i < subMeshes.Count; i++)
            subMeshes[i] = new();
        vertexCount = 0;
        knownBounds = null;
        ShapeChanged();
    }

    /// <summary>Brings the mesh to the device now.</summary>
    /// <param name="markNoLongerReadable">Drops the program's copy; the mesh cannot change any more.</param>
    public void UploadMeshData(bool markNoLongerReadable = false)
    {
        MainThread.Check();
        Upload();
        if (!markNoLongerReadable || channels is null)
            return;
        _ = bounds;
        channels = null;
        foreach (SubMesh subMesh in subMeshes)
            subMesh.DropIndices();
    }

    /// <summary>Takes over what a file held.</summary>
    internal void SetStored(VertexChannels stored, int vertexCount, List<SubMesh> parts, Bounds bounds)
    {
        channels = stored;
        this.vertexCount = vertexCount;
        subMeshes.Clear();
        subMeshes.AddRange(parts);
        knownBounds = bounds;
        changed = true;
    }

    internal VertexChannels Readable =>
        channels ?? throw new InvalidOperationException($"{this}: the vertices are on the device only");

    /// <summary>The mesh on the device as it is now.</summary>
    internal MeshBuffers Buffers
    {
        get
        {
            if (changed)
                Upload();
            return buffers;
        }
    }

    internal override int Form => Buffers.Layout.Form;

    internal override Action<uint> Channels
    {
        get
        {
            VertexLayout layout = Buffers.Layout;
            return vertexArray => layout.Connect(vertexArray, 0);
        }
    }

    internal override bool Bind(int subMesh, out IndexRange range)
    {
        range = Buffers.Range(subMesh);
        if (range.Count == 0)
            return false;
        Bindings.VertexArray(buffers.VertexArray);
        return true;
    }

    protected override void FreeNative() => buffers.Free();

    void Upload()
    {
        if (changed)
            buffers.Upload(Readable, vertexCount, subMeshes, indexFormat);
        changed = false;
    }

    byte[] IOwnForm.Write() => MeshFile.Write(this);

    Object IOwnForm.Copy() => MeshFile.Load(name, MeshFile.Write(this), GetType())!;

    void Set<T>(int channel, T[] values)
        where T : unmanaged
    {
        if (values.Length > 0 && values.Length != vertexCount)
            throw new ArgumentException($"{this}: {values.Length} values for {vertexCount} vertices", nameof(values));
        Change();
        Readable.Set<T>(channel, values);
    }

    void Change()
    {
        _ = Readable;
        changed = true;
        version++;
    }

    static int UVChannel(int channel) =>
        (uint)channel < VertexChannels.UVCount
            ? VertexChannels.FirstUV + channel
            : throw new ArgumentOutOfRangeException(nameof(channel));
}
