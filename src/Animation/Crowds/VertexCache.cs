using System.Runtime.InteropServices;
using Engine;

namespace VoskPallad;

/// <summary>
/// Identifies a mesh in the cache. The same mesh can be used by several prototypes and be attached to several bones.
/// </summary>
/// <param name="Parent">The prototype of the character that carries the object, or an empty string.</param>
/// <param name="Bone">The index of the bone to which the object is attached.</param>
/// <param name="LocalMatrix">The transform of the object in the bind pose of the character, or zero for a skinned mesh.</param>
public readonly record struct CacheKey(
    Mesh Mesh,
    string Prototype,
    string Parent = "",
    int Bone = 0,
    Matrix4x4 LocalMatrix = default
);

/// <summary>A copy of a mesh for drawing crowds. Its vertices contain the indices and weights of their bones.</summary>
public sealed class VertexCache
{
    /// <summary>The value that marks unused weights.</summary>
    const float UnusedWeight = -0.1f;

    const int BoneChannel = 2;
    const int ColorChannel = 3;

    public CacheKey nameCode;
    public Mesh mesh;
    public readonly Dictionary<MaterialSet, MaterialBlock> instanceBlockList = [];

    /// <summary>The weights of up to four bones for each vertex.</summary>
    public readonly Vector4[] weight;
    public readonly Vector4[] boneIndex;

    /// <summary>The bind poses of the character's bones. Empty for an object without bones.</summary>
    public Matrix4x4[] bindPose = [];

    /// <summary>
    /// The index of the poses in <see cref="AnimationInstanceMgr.animationTextureList"/>, or -1 if there are none.
    /// </summary>
    public int boneTextureIndex;

    float? boundingRadius;

    public VertexCache(CacheKey nameCode, int boneTextureIndex)
    {
        (this.nameCode, this.boneTextureIndex) = (nameCode, boneTextureIndex);
        mesh = (Mesh)Engine.Object.Instantiate(nameCode.Mesh);
        mesh.coarser = null;
        weight = new Vector4[mesh.vertexCount];
        boneIndex = new Vector4[mesh.vertexCount];
        Array.Fill(weight, new(1f, UnusedWeight, UnusedWeight, UnusedWeight));
    }

    /// <summary>Gets the maximum distance of a character's vertices from its position in all poses.</summary>
    public float BoundingRadius =>
        boundingRadius ??=
            AnimationInstanceMgr.Instance.FindTexture(boneTextureIndex)?.GetBoundingRadius(GetBoneBounds())
            ?? AnimationTexture.GetMaxDistance(mesh.bounds);

    /// <summary>Gets the cache for the simplified version of the mesh, or null if there is none.</summary>
    public VertexCache? Coarser
    {
        get;
        init => mesh.coarser = (field = value)?.mesh;
    }

    /// <summary>Sets the bones of all vertices from the weights of the mesh.</summary>
    /// <param name="remap">
    /// The index in the character's list for each bone of the mesh, or -1 for a missing bone. Null if both lists are the same.
    /// </param>
    public void Follow(BoneWeight[] bones, int[]? remap, int bonePerVertex)
    {
        Span<float> weights = stackalloc float[4];
        Span<float> indices = stackalloc float[4];
        for (int i = 0; i < bones.Length; i++)
        {
            BoneWeight b = bones[i];
            (weights[0], weights[1], weights[2], weights[3]) = (b.weight0, b.weight1, b.weight2, b.weight3);
            (indices[0], indices[1]) = (GetIndex(b.boneIndex0), GetIndex(b.boneIndex1));
            (indices[2], indices[3]) = (GetIndex(b.boneIndex2), GetIndex(b.boneIndex3));
            float sum = 0f;
            for (int k = 0; k < 4; k++)
            {
                bool isUsed = k < bonePerVertex && weights[k] > 0f && indices[k] >= 0f;
                sum += isUsed ? weights[k] : 0f;
                (weights[k], indices[k]) = isUsed ? (weights[k], indices[k]) : (UnusedWeight, 0f);
            }
            // Vertices without a bone keep following the first bone.
            if (!(sum > 0f))
                continue;
            weight[i] = new(Normalize(weights[0]), Normalize(weights[1]), Normalize(weights[2]), Normalize(weights[3]));
            boneIndex[i] = new(indices[0], indices[1], indices[2], indices[3]);

            float Normalize(float value) => value > 0f ? value / sum : value;
        }

        float GetIndex(int bone) =>
            remap is null ? bone
            : (uint)bone < (uint)remap.Length ? remap[bone]
            : -1f;
    }

    /// <summary>Attaches the whole mesh to one bone.</summary>
    /// <param name="toCharacter">The transform of the object in the bind pose of the character.</param>
    public void Attach(int bone, Matrix4x4 toCharacter)
    {
        // Normals need the inverse transpose, because the matrix may scale unevenly or mirror.
        Matrix4x4 normalMatrix = toCharacter.inverse.transpose;
        mesh.vertices = Array.ConvertAll(mesh.vertices, vertex => toCharacter.MultiplyPoint(vertex));
        mesh.normals = Array.ConvertAll(mesh.normals, normal => normalMatrix.MultiplyVector(normal).normalized);
        mesh.tangents = Array.ConvertAll(
            mesh.tangents,
            tangent =>
            {
                Vector3 direction = toCharacter.MultiplyVector(tangent).normalized;
                return new Vector4(direction.x, direction.y, direction.z, tangent.w);
            }
        );
        if (toCharacter.lossyScale.x < 0f)
            mesh.ReverseWinding();
        Array.Fill(boneIndex, new(bone, 0f, 0f, 0f));
    }

    /// <summary>
    /// Writes the bones to the vertex attributes that the shader reads. The weights replace the vertex colors, which move to
    /// another attribute.
    /// </summary>
    public void WriteBones()
    {
        Color[] colors = nameCode.Mesh.colors;
        mesh.SetUVs(
            ColorChannel,
            colors.Length > 0
                ? Array.ConvertAll(colors, color => new Vector4(color.r, color.g, color.b, color.a))
                : [.. Enumerable.Repeat(Vector4.one, mesh.vertexCount)]
        );
        mesh.colors = Array.ConvertAll(weight, weights => new Color(weights.x, weights.y, weights.z, weights.w));
        mesh.SetUVs(BoneChannel, boneIndex);
        mesh.UploadMeshData();
    }

    /// <summary>Returns the bounds of the vertices of each bone. Bones without vertices are not included.</summary>
    Dictionary<int, Bounds> GetBoneBounds()
    {
        var result = new Dictionary<int, Bounds>();
        Vector3[] vertices = mesh.vertices;
        var weights = MemoryMarshal.Cast<Vector4, float>(weight);
        var bones = MemoryMarshal.Cast<Vector4, float>(boneIndex);
        for (int i = 0; i < weights.Length; i++)
        {
            if (!(weights[i] > 0f))
                continue;
            ref Bounds bounds = ref CollectionsMarshal.GetValueRefOrAddDefault(result, (int)bones[i], out bool exists);
            if (exists)
                bounds.Encapsulate(vertices[i / 4]);
            else
                bounds.center = vertices[i / 4];
        }
        return result;
    }

    public void Free()
    {
        Engine.Object.Destroy(mesh);
        Coarser?.Free();
        foreach (MaterialBlock block in instanceBlockList.Values)
            block.Free();
    }
}
