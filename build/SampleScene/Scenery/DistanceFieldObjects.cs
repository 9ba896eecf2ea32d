using Engine;
using NimbraRenderer.GlobalSDF;

namespace SampleScene.Scenery;

/// <summary>Adds the larger solid objects to the global distance field.</summary>
static class DistanceFieldObjects
{
    /// <summary>The minimum volume of an object's bounding box.</summary>
    const float MinVolume = 1.5f;

    /// <summary>
    /// Adds a <see cref="GlobalSDFObject"/> to each large solid object below the roots. The function <paramref
    /// name="getBricks"/> returns the bricks of a mesh.
    /// </summary>
    public static void AddComponents(IEnumerable<SceneObject> roots, Func<Mesh, GlobalSDFBrickAsset> getBricks)
    {
        var bricksByMesh = new Dictionary<Mesh, GlobalSDFBrickAsset>();
        foreach (MeshRenderer renderer in roots.SelectMany(root => root.GetComponentsInChildren<MeshRenderer>()))
        {
            Mesh mesh = renderer.GetComponent<MeshFilter>()!.sharedMesh!;
            if (!IsSolid(renderer, mesh.bounds.size))
                continue;
            if (!bricksByMesh.TryGetValue(mesh, out GlobalSDFBrickAsset? bricks))
                bricksByMesh[mesh] = bricks = getBricks(mesh);
            renderer.sceneObject.AddComponent<GlobalSDFObject>().SDFBrickAsset = bricks;
        }
    }

    /// <summary>
    /// Determines whether an object is solid. Excludes plants, paving, and objects without shadows, which are terrain or flat
    /// parts of other objects.
    /// </summary>
    static bool IsSolid(MeshRenderer renderer, Vector3 size) =>
        size.x * size.y * size.z > MinVolume
        && renderer.shadowCastingMode != ShadowCastingMode.Off
        && renderer.sharedMaterials.All(material => material!.shader.name == "Objects/Lit");
}
