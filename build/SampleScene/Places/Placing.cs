using Engine;

namespace SampleScene.Places;

/// <summary>Puts things into the scene, each kind below an object that carries its name.</summary>
sealed class Placing
{
    readonly Dictionary<string, Transform> groups = [];

    public List<SceneObject> Roots { get; } = [];

    /// <summary>The meshes in use, each once.</summary>
    public HashSet<Mesh> Meshes { get; } = [];

    /// <summary>Where less light reaches the ground: circles that are darkest in their middle.</summary>
    public List<(Vector2 middle, float radius, float darkness)> Shades { get; } = [];

    /// <summary>The water is shallow above them.</summary>
    public List<(Vector3 middle, float size)> Boulders { get; } = [];

    public SceneObject Root(string name)
    {
        var root = new SceneObject(name);
        Roots.Add(root);
        return root;
    }

    public SceneObject Add(string group, string name, Vector3 place, Quaternion turn, float scale = 1f)
    {
        var o = new SceneObject(name);
        o.transform.SetParent(Group(group), worldPositionStays: false);
        o.transform.SetPositionAndRotation(place, turn);
        o.transform.localScale = Vector3.one * scale;
        return o;
    }

    /// <summary>Puts there what stands in another scene too.</summary>
    public SceneObject Copy(string group, SceneObject original, Vector3 place, Quaternion turn, float scale = 1f)
    {
        SceneObject copy = Engine.Object.Instantiate(original, place, turn, Group(group));
        copy.name = original.name;
        copy.transform.localScale = Vector3.one * scale;
        return copy;
    }

    public MeshRenderer Show(SceneObject o, Mesh mesh, params Material[] materials)
    {
        AddMesh(mesh);
        // The wind moves plants.
        if (materials.All(static material => material.shader.name != "Objects/Foliage"))
            o.layer = LayerMask.NameToLayer("Scenery");
        o.AddComponent<MeshFilter>().sharedMesh = mesh;
        MeshRenderer renderer = o.AddComponent<MeshRenderer>();
        renderer.sharedMaterials = materials;
        return renderer;
    }

    /// <summary>The coarser forms come first: the mesh refers to them.</summary>
    void AddMesh(Mesh mesh)
    {
        if (mesh.coarser is { } coarser)
            AddMesh(coarser);
        Meshes.Add(mesh);
    }

    /// <summary>A part of another object, at its place.</summary>
    public MeshRenderer ShowPart(SceneObject whole, string name, Mesh mesh, params Material[] materials) =>
        Show(AddPart(whole, name), mesh, materials);

    /// <summary>An object within another one, whose space it is placed in.</summary>
    public static SceneObject AddPart(SceneObject whole, string name, Vector3 place = default)
    {
        var part = new SceneObject(name);
        part.transform.SetParent(whole.transform, worldPositionStays: false);
        part.transform.localPosition = place;
        return part;
    }

    Transform Group(string name)
    {
        if (!groups.TryGetValue(name, out Transform? group))
            groups[name] = group = Root(name).transform;
        return group;
    }

    /// <summary>The height of the ground there.</summary>
    public static Vector3 OnGround(float x, float z, float above = 0f) => new(x, Ground.Height(x, z) + above, z);
}
