using Engine;
using NimbraRenderer.GlobalSDF;

namespace SampleScene.Places;

/// <summary>The larger solid things take part in the field of distances.</summary>
static class Solids
{
    /// <summary>The space that something takes up at least.</summary>
    const float Large = 1.5f;

    /// <summary>Lets them take part with the bricks that <paramref name="bricksOf"/> finds for each mesh.</summary>
    public static void Join(IEnumerable<SceneObject> roots, Func<Mesh, GlobalSDFBrickAsset> bricksOf)
    {
        var known = new Dictionary<Mesh, GlobalSDFBrickAsset>();
        foreach (MeshRenderer renderer in roots.SelectMany(root => root.GetComponentsInChildren<MeshRenderer>()))
        {
            Mesh mesh = renderer.GetComponent<MeshFilter>()!.sharedMesh!;
            if (!IsSolid(renderer, mesh.bounds.size))
                continue;
            if (!known.TryGetValue(mesh, out GlobalSDFBrickAsset? bricks))
                known[mesh] = bricks = bricksOf(mesh);
            renderer.sceneObject.AddComponent<GlobalSDFObject>().SDFBrickAsset = bricks;
        }
    }

    /// <summary>Not plants, not pavements, and nothing that throws no shadow: that is land, or lies flat on something else.</summary>
    static bool IsSolid(MeshRenderer renderer, Vector3 size) =>
        size.x * size.y * size.z > Large
        && renderer.shadowCastingMode != ShadowCastingMode.Off
        && renderer.sharedMaterials.All(material => material!.shader.name == "Objects/Lit");
}
