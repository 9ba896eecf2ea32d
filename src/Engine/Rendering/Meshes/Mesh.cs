namespace Engine;

public enum MeshTopology
{
    Triangles = 0,
    Quads = 2,
    Lines = 3,
    LineStrip = 4,
    Points = 5,
}

public enum IndexFormat
{
    UInt16 = 0,
    UInt32 = 1,
}

/// <summary>Up to four bones that move a vertex, with their shares.</summary>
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
}

/// <summary>
/// Vertices and the triangles between them, in one or more sub-meshes. What the program sets reaches the device at the
/// next draw, or at once with <see cref="UploadMeshData"/>, which can also drop the program's copy.
/// </summary>
public sealed class Mesh : NativeObject
{
    public int vertexCount => throw new NotImplementedException();
    public int subMeshCount { get; set; } = 1;
    public IndexFormat indexFormat { get; set; }
    public bool isReadable => throw new NotImplementedException();

    /// <summary>The box around the vertices, in the mesh's own space.</summary>
    public Bounds bounds { get; set; }

    public Vector3[] vertices { get; set; } = [];
    public Vector3[] normals { get; set; } = [];
    public Vector4[] tangents { get; set; } = [];

    /// <summary>One colour a vertex, kept as floats and never clamped.</summary>
    public Color[] colors { get; set; } = [];
    public Vector2[] uv { get; set; } = [];
    public Vector2[] uv2 { get; set; } = [];
    public Vector2[] uv3 { get; set; } = [];
    public Vector2[] uv4 { get; set; } = [];
    public BoneWeight[] boneWeights { get; set; } = [];
    public Matrix4x4[] bindposes { get; set; } = [];

    /// <summary>The triangles of all sub-meshes; setting them leaves one sub-mesh.</summary>
    public int[] triangles { get; set; } = [];

    /// <summary>Texture coordinates with two to four components, channels 0 to 7.</summary>
    public void SetUVs(int channel, Vector2[] values) => throw new NotImplementedException();

    public void SetUVs(int channel, Vector3[] values) => throw new NotImplementedException();

    public void SetUVs(int channel, Vector4[] values) => throw new NotImplementedException();

    public Vector4[] GetUVs(int channel) => throw new NotImplementedException();

    public int[] GetTriangles(int subMesh) => throw new NotImplementedException();

    public void SetTriangles(int[] triangles, int subMesh) => SetIndices(triangles, MeshTopology.Triangles, subMesh);

    public void SetIndices(int[] indices, MeshTopology topology, int subMesh) => throw new NotImplementedException();

    public int GetIndexCount(int subMesh) => throw new NotImplementedException();

    public MeshTopology GetTopology(int subMesh) => throw new NotImplementedException();

    public void RecalculateNormals() => throw new NotImplementedException();

    public void RecalculateTangents() => throw new NotImplementedException();

    public void RecalculateBounds() => throw new NotImplementedException();

    public void Clear() => throw new NotImplementedException();

    public void UploadMeshData(bool markNoLongerReadable = false) => throw new NotImplementedException();

    protected override void FreeNative() => throw new NotImplementedException();
}
