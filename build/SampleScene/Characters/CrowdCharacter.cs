using Engine;
using VoskPallad;

namespace SampleScene.Characters;

/// <summary>
/// A simplified villager for crowds of thousands. It has a single mesh with about a sixth of the triangles of the other
/// villagers, and baked poses instead of bones.
/// </summary>
sealed class CrowdCharacter
{
    /// <summary>The name of the baked animations, which all villagers share.</summary>
    public const string PrototypeName = "Villager";

    /// <summary>The fraction of the triangles that most parts keep in crowds and at long distances.</summary>
    public const float Detail = 0.1f;

    /// <summary>The fraction of the triangles that heads keep. It is higher, because players look at faces most.</summary>
    public const float HeadDetail = 0.22f;

    /// <summary>
    /// The fraction of the triangles that coats and men's shirts keep. With larger triangles, their belts and trims would get
    /// holes.
    /// </summary>
    public const float BeltDetail = 0.18f;
    public const float HatDetail = 0.4f;

    readonly List<(Mesh mesh, Material material)> parts = [];

    public void Add(Mesh mesh, Material material) => parts.Add((mesh, material));

    /// <summary>Makes a mesh slightly thicker. Otherwise, a coarse head would be visible through hair and clothes.</summary>
    public static Mesh Inflate(Mesh mesh, float height)
    {
        mesh.vertices = [.. mesh.vertices.Zip(mesh.normals, (position, normal) => position + normal * height)];
        return mesh;
    }

    public static Mesh InflateHair(Mesh mesh) => Inflate(mesh, 0.009f);

    /// <summary>Returns the character, followed by a variant for each of the other cloth materials.</summary>
    public IEnumerable<SceneObject> Build(string name, Material cloth, Material[] otherCloths)
    {
        Material[] materials = [.. parts.Select(part => part.material).Distinct()];
        Mesh mesh = Combine([.. parts.Select(part => part.mesh)], materials);
        yield return CreateCharacter(name, mesh, materials);
        for (int i = 0; i < otherCloths.Length; i++)
            yield return CreateCharacter(
                $"{name}{i + 2}",
                mesh,
                Array.ConvertAll(materials, m => m == cloth ? otherCloths[i] : m)
            );
    }

    static SceneObject CreateCharacter(string name, Mesh mesh, Material[] materials)
    {
        var character = new SceneObject(name);
        // Disabled from the start, because it is only drawn as part of a crowd.
        SkinnedMeshRenderer renderer = character.AddComponent<SkinnedMeshRenderer>();
        renderer.enabled = false;
        renderer.sharedMesh = mesh;
        renderer.sharedMaterials = materials;
        AnimationInstance instance = character.AddComponent<AnimationInstance>();
        // Two bones per vertex are sufficient at a distance, and faster with software rendering.
        (instance.protoTypeName, instance.bonePerVertex) = (PrototypeName, 2);
        return character;
    }

    /// <summary>Combines the meshes and their coarser meshes into one mesh.</summary>
    Mesh Combine(Mesh[] meshes, Material[] materials)
    {
        var combined = new Mesh
        {
            vertices = [.. meshes.SelectMany(mesh => mesh.vertices)],
            normals = [.. meshes.SelectMany(mesh => mesh.normals)],
            tangents = [.. meshes.SelectMany(GetTangents)],
            uv = [.. meshes.SelectMany(GetCoordinates)],
            colors = [.. meshes.SelectMany(mesh => mesh.colors)],
            boneWeights = [.. meshes.SelectMany(mesh => mesh.boneWeights)],
            bindposes = Skeleton.BindPoses,
            subMeshCount = materials.Length,
        };
        if (meshes.Any(mesh => mesh.coarser is not null))
            combined.coarser = Combine(Array.ConvertAll(meshes, mesh => mesh.coarser ?? mesh), materials);
        int[][] triangles = [.. OffsetTriangles(meshes)];
        for (int i = 0; i < materials.Length; i++)
            combined.SetTriangles(
                [.. parts.Zip(triangles).Where(p => p.First.material == materials[i]).SelectMany(p => p.Second)],
                i
            );
        combined.RecalculateBounds();
        return combined;

        static Vector4[] GetTangents(Mesh mesh) => mesh.tangents.Length > 0 ? mesh.tangents : new Vector4[mesh.vertexCount];
        static Vector2[] GetCoordinates(Mesh mesh) => mesh.uv.Length > 0 ? mesh.uv : new Vector2[mesh.vertexCount];
    }

    static IEnumerable<int[]> OffsetTriangles(Mesh[] meshes)
    {
        int first = 0;
        foreach (Mesh mesh in meshes)
        {
            int start = first;
            yield return Array.ConvertAll(mesh.triangles, vertex => vertex + start);
            first += mesh.vertexCount;
        }
    }
}
