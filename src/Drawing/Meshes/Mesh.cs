using System.Runtime.InteropServices;
using Engine.Rendering;

namespace Engine;

/// <summary>
/// A mesh of vertices and indices with one or more sub-meshes. Changes are uploaded to the GPU before the next draw, or
/// immediately by <see cref="UploadMeshData"/>. Except for <see cref="bindposes"/>, all arrays are copied when they are read or
/// set.
/// </summary>
[ScriptApi]
public sealed class Mesh : MeshBase, ICustomFileFormat
{
    readonly MeshBuffers buffers = new();
    VertexChannels? channels = new();
    readonly List<SubMesh> subMeshes = [new()];
    bool needsUpload = true;
    Bounds? cachedBounds;

    public int vertexCount { get; private set; }

    /// <summary>
    /// Gets or sets a mesh with less detail and the same number of sub-meshes. It is drawn at a distance if the pipeline settings
    /// enable levels of detail, and can itself have a coarser mesh.
    /// </summary>
    public Mesh? coarser
    {
        get => (Mesh?)Coarser;
        set
        {
            for (Mesh? mesh = value; mesh is not null; mesh = mesh.coarser)
                if (mesh == this)
                    throw new ArgumentException("A mesh cannot be its own coarser mesh.", nameof(value));
            Coarser = value;
        }
    }

    /// <summary>
    /// Gets or sets a factor for the distance from which on the coarser mesh is drawn. Use less than 1 for small objects, whose
    /// details disappear earlier.
    /// </summary>
    public float coarserFrom
    {
        get => CoarserFrom;
        set => CoarserFrom = value;
    }

    /// <summary>
    /// Gets a number that increases whenever the vertices, indices, sub-meshes or bind poses change, for callers that cache
    /// data derived from the mesh.
    /// </summary>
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
            MarkChanged();
            MarkShapeChanged();
            while (subMeshes.Count > value)
                subMeshes.RemoveAt(subMeshes.Count - 1);
            while (subMeshes.Count < value)
                subMeshes.Add(new());
        }
    }

    /// <summary>
    /// Gets or sets whether indices have two or four bytes on the GPU. Meshes with more than 65,536 vertices always use four.
    /// </summary>
    public IndexFormat indexFormat { get; set; }

    /// <summary>
    /// Gets or sets the bounds of the vertices in local space. Bounds that were set are kept until the vertices change.
    /// </summary>
    public override Bounds bounds
    {
        get => cachedBounds ??= ReadableChannels.CalculateBounds();
        set
        {
            cachedBounds = value;
            MarkShapeChanged();
        }
    }

    /// <summary>
    /// Gets or sets the vertex positions. Setting a different number clears the other vertex data and the indices.
    /// </summary>
    public Vector3[] vertices
    {
        get => ReadableChannels.Get<Vector3>(VertexChannels.Position);
        set
        {
            if (value.Length != vertexCount)
                Clear();
            vertexCount = value.Length;
            Set<Vector3>(VertexChannels.Position, value);
            cachedBounds = null;
            MarkShapeChanged();
        }
    }

    public Vector3[] normals
    {
        get => ReadableChannels.Get<Vector3>(VertexChannels.Normal);
        set => Set<Vector3>(VertexChannels.Normal, value);
    }

    /// <summary>
    /// Gets or sets the direction of the texture's u axis for each vertex. The direction of the v axis is the cross product of
    /// normal and tangent, multiplied by the w component (1 or -1).
    /// </summary>
    public Vector4[] tangents
    {
        get => ReadableChannels.Get<Vector4>(VertexChannels.Tangent);
        set => Set<Vector4>(VertexChannels.Tangent, value);
    }

    /// <summary>Gets or sets the vertex colors. They are stored as floats and not clamped.</summary>
    public Color[] colors
    {
        get => ReadableChannels.Get<Color>(VertexChannels.Color);
        set => Set<Color>(VertexChannels.Color, value);
    }

    public Vector2[] uv
    {
        get => ReadableChannels.Get<Vector2>(VertexChannels.FirstUV);
        set => SetUVs(0, value);
    }

    public Vector2[] uv2
    {
        get => ReadableChannels.Get<Vector2>(VertexChannels.FirstUV + 1);
        set => SetUVs(1, value);
    }

    public Vector2[] uv3
    {
        get => ReadableChannels.Get<Vector2>(VertexChannels.FirstUV + 2);
        set => SetUVs(2, value);
    }

    public Vector2[] uv4
    {
        get => ReadableChannels.Get<Vector2>(VertexChannels.FirstUV + 3);
        set => SetUVs(3, value);
    }

    public BoneWeight[] boneWeights
    {
        get
        {
            Vector4[] weights = ReadableChannels.Get<Vector4>(VertexChannels.BoneWeights);
            BoneIndices[] bones = ReadableChannels.Get<BoneIndices>(VertexChannels.BoneIndices);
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

    /// <summary>Gets or sets the matrix of each bone from the mesh's space to the bone's space in the bind pose.</summary>
    public Matrix4x4[] bindposes
    {
        get;
        set
        {
            field = value;
            version++;
        }
    } = [];

    /// <summary>Gets or sets the triangles of all sub-meshes. Setting them reduces the mesh to one sub-mesh.</summary>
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

    /// <summary>Sets the texture coordinates of a channel from 0 to 7.</summary>
    public void SetUVs(int channel, Vector2[] values) => Set<Vector2>(GetUVChannel(channel), values);

    public void SetUVs(int channel, Vector3[] values) => Set<Vector3>(GetUVChannel(channel), values);

    public void SetUVs(int channel, Vector4[] values) => Set<Vector4>(GetUVChannel(channel), values);

    /// <summary>Returns the texture coordinates of a channel. Missing components are 0.</summary>
    public Vector4[] GetUVs(int channel) => ReadableChannels.Get<Vector4>(GetUVChannel(channel));

    public int[] GetTriangles(int subMesh) => [.. subMeshes[subMesh].Indices];

    public void SetTriangles(int[] triangles, int subMesh) => SetIndices(triangles, MeshTopology.Triangles, subMesh);

    public void SetIndices(int[] indices, MeshTopology topology, int subMesh)
    {
        if (!Enum.IsDefined(topology))
            throw new ArgumentException($"{this}: The topology {topology} does not exist.", nameof(topology));
        foreach (int index in indices)
            if ((uint)index >= (uint)vertexCount)
                throw new ArgumentException(
                    $"{this}: Index {index} is out of range, because the mesh has {vertexCount} vertices.",
                    nameof(indices)
                );
        MarkChanged();
        subMeshes[subMesh] = new(MemoryMarshal.AsBytes(indices.AsSpan()).ToArray(), topology);
    }

    /// <summary>
    /// Reverses the winding order of all triangles and the sign of the tangents' w component, which is necessary after
    /// mirroring the vertices.
    /// </summary>
    [NoVAzaviz]
    public void ReverseWinding()
    {
        tangents = Array.ConvertAll(tangents, tangent => tangent with { w = -tangent.w });
        for (int i = 0; i < subMeshCount; i++)
            if (GetTopology(i) == MeshTopology.Triangles)
                SetTriangles([.. GetTriangles(i).Reverse()], i);
    }

    public int GetIndexCount(int subMesh) => subMeshes[subMesh].Count;

    public MeshTopology GetTopology(int subMesh) => subMeshes[subMesh].Topology;

    /// <summary>Calculates the normals from the triangles. Edges are smooth where triangles share vertices.</summary>
    public void RecalculateNormals() => normals = MeshMath.CalculateNormals(vertices, triangles);

    /// <summary>Calculates the tangents from the normals and, if available, the texture coordinates.</summary>
    public void RecalculateTangents() => tangents = MeshMath.CalculateTangents(vertices, normals, uv, triangles);

    public void RecalculateBounds() => bounds = ReadableChannels.CalculateBounds();

    public void Clear()
    {
        MarkChanged();
        channels = new();
        for (int i = 0; i < subMeshes.Count; i++)
            subMeshes[i] = new();
        vertexCount = 0;
        cachedBounds = null;
        MarkShapeChanged();
    }

    /// <summary>Uploads the mesh to the GPU immediately.</summary>
    /// <param name="markNoLongerReadable">
    /// Whether to delete the copy in main memory. The mesh cannot be read or changed afterwards.
    /// </param>
    public void UploadMeshData(bool markNoLongerReadable = false)
    {
        MainThread.Check();
        Upload();
        if (!markNoLongerReadable || channels is null)
            return;
        _ = bounds;
        channels = null;
        foreach (SubMesh subMesh in subMeshes)
            subMesh.ReleaseIndices();
    }

    internal void SetLoadedData(VertexChannels loadedChannels, int vertexCount, List<SubMesh> loadedSubMeshes, Bounds bounds)
    {
        channels = loadedChannels;
        this.vertexCount = vertexCount;
        subMeshes.Clear();
        subMeshes.AddRange(loadedSubMeshes);
        cachedBounds = bounds;
        needsUpload = true;
    }

    internal VertexChannels ReadableChannels =>
        channels
        ?? throw new InvalidOperationException($"{this}: The mesh is not readable, because its vertices are only on the GPU.");

    /// <summary>Gets the GPU buffers after uploading pending changes.</summary>
    internal MeshBuffers Buffers
    {
        get
        {
            if (needsUpload)
                Upload();
            return buffers;
        }
    }

    internal override int FormatHash => Buffers.Layout.LayoutHash;

    internal override Action<uint> AttributeSetup
    {
        get
        {
            VertexLayout layout = Buffers.Layout;
            return vertexArray => layout.Connect(vertexArray, 0);
        }
    }

    internal override bool Bind(int subMesh, out IndexRange range)
    {
        range = Buffers.GetRange(subMesh);
        if (range.Count == 0)
            return false;
        Bindings.BindVertexArray(buffers.VertexArray);
        return true;
    }

    protected override void FreeNative() => buffers.Free();

    void Upload()
    {
        if (needsUpload)
            buffers.Upload(ReadableChannels, vertexCount, subMeshes, indexFormat);
        needsUpload = false;
    }

    byte[] ICustomFileFormat.Write() => MeshFile.Write(this);

    Object ICustomFileFormat.Copy() => MeshFile.Load(name, MeshFile.Write(this), GetType())!;

    void Set<T>(int channel, T[] values)
        where T : unmanaged
    {
        if (values.Length > 0 && values.Length != vertexCount)
            throw new ArgumentException(
                $"{this}: Expected {vertexCount} values, one for each vertex, but got {values.Length}.",
                nameof(values)
            );
        MarkChanged();
        ReadableChannels.Set<T>(channel, values);
    }

    void MarkChanged()
    {
        _ = ReadableChannels;
        needsUpload = true;
        version++;
    }

    static int GetUVChannel(int channel) =>
        (uint)channel < VertexChannels.UVCount
            ? VertexChannels.FirstUV + channel
            : throw new ArgumentOutOfRangeException(nameof(channel));
}
