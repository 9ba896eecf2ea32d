using Engine;

namespace SampleScene.Scenery;

/// <summary>Adds objects to a scene. The objects of a group are children of an object with the name of the group.</summary>
sealed class SceneBuilder
{
    readonly Dictionary<string, Transform> groups = [];

    public List<SceneObject> Roots { get; } = [];

    /// <summary>Gets the meshes of all objects, without duplicates.</summary>
    public HashSet<Mesh> Meshes { get; } = [];

    /// <summary>Gets the areas where less light reaches the terrain: circles that are darkest at the center.</summary>
    public List<(Vector2 center, float radius, float darkness)> ShadedAreas { get; } = [];

    /// <summary>Gets the boulders. The water above them is shallow.</summary>
    public List<(Vector3 center, float size)> Boulders { get; } = [];

    public SceneObject AddRoot(string name)
    {
        var root = new SceneObject(name);
        Roots.Add(root);
        return root;
    }

    public SceneObject Add(string group, string name, Vector3 position, Quaternion rotation, float scale = 1f)
    {
        var sceneObject = new SceneObject(name);
        sceneObject.transform.SetParent(GetGroup(group), worldPositionStays: false);
        sceneObject.transform.SetPositionAndRotation(position, rotation);
        sceneObject.transform.localScale = Vector3.one * scale;
        return sceneObject;
    }

    /// <summary>Adds a copy of an object from another scene.</summary>
    public SceneObject Copy(string group, SceneObject original, Vector3 position, Quaternion rotation, float scale = 1f)
    {
        SceneObject copy = Engine.Object.Instantiate(original, position, rotation, GetGroup(group));
        copy.name = original.name;
        copy.transform.localScale = Vector3.one * scale;
        return copy;
    }

    public MeshRenderer AddRenderer(SceneObject target, Mesh mesh, params Material[] materials)
    {
        AddMesh(mesh);
        // Plants are excluded, because the wind moves them.
        if (materials.All(static material => material.shader.name != "Objects/Foliage"))
            target.layer = LayerMask.NameToLayer("Scenery");
        target.AddComponent<MeshFilter>().sharedMesh = mesh;
        MeshRenderer renderer = target.AddComponent<MeshRenderer>();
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
    public MeshRenderer AddVisiblePart(SceneObject parent, string name, Mesh mesh, params Material[] materials) =>
        AddRenderer(AddPart(parent, name), mesh, materials);

    /// <summary>Adds a child object at a local position.</summary>
    public static SceneObject AddPart(SceneObject parent, string name, Vector3 position = default)
    {
        var part = new SceneObject(name);
        part.transform.SetParent(parent.transform, worldPositionStays: false);
        part.transform.localPosition = position;
        return part;
    }

    Transform GetGroup(string name)
    {
        if (!groups.TryGetValue(name, out Transform? group))
            groups[name] = group = AddRoot(name).transform;
        return group;
    }

    /// <summary>Returns a position at the given height above the terrain.</summary>
    public static Vector3 GetTerrainPosition(float x, float z, float offset = 0f) => new(x, Terrain.GetHeight(x, z) + offset, z);
}
