using Engine;

namespace SampleScene.Places;

/// <summary>Adds objects to a scene. The objects of a group are children of an object with the name of the group.</summary>
sealed class Placing
{
    readonly Dictionary<string, Transform> groups = [];

    public List<SceneObject> Roots { get; } = [];

    /// <summary>Gets the meshes of all objects, without duplicates.</summary>
    public HashSet<Mesh> Meshes { get; } = [];

    /// <summary>Gets the areas where less light reaches the terrain: circles that are darkest at the center.</summary>
    public List<(Vector2 middle, float radius, float darkness)> Shades { get; } = [];

    /// <summary>Gets the boulders. The water above them is shallow.</summary>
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

    /// <summary>Adds a copy of an object from another scene.</summary>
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
        // Plants are excluded, because the wind moves them.
        if (materials.All(static material => material.shader.name != "Objects/Foliage"))
            o.layer = LayerMask.NameToLayer("Scenery");
        o.AddComponent<MeshFilter>().sharedMesh = mesh;
        MeshRenderer renderer = o.AddComponent<MeshRenderer>();
        renderer.sharedMaterials = materials;
        return renderer;
    }

    /// <summary>Adds a mesh after its coarser mesh, because it refers to that mesh.</summary>
    void AddMesh(Mesh mesh)
    {
        if (mesh.coarser is { } coarser)
            AddMesh(coarser);
        Meshes.Add(mesh);
    }

    /// <summary>Adds a visible child object at the position of its parent.</summary>
    public MeshRenderer ShowPart(SceneObject whole, string name, Mesh mesh, params Material[] materials) =>
        Show(AddPart(whole, name), mesh, materials);

    /// <summary>Adds a child object at a local position.</summary>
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

    /// <summary>Returns the position on the terrain, or above it.</summary>
    public static Vector3 OnGround(float x, float z, float above = 0f) => new(x, Ground.Height(x, z) + above, z);
}
