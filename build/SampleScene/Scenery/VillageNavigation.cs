using Baking;
using Engine;

namespace SampleScene.Scenery;

/// <summary>Creates the navigation mesh of the village and its surroundings.</summary>
static class VillageNavigation
{
    /// <summary>The village and its meadows, from the shore to the chapel.</summary>
    static readonly Rect area = new(-32f, -48f, 132f, 144f);

    public static byte[] Bake(List<SceneObject> roots)
    {
        var terrain = new List<Triangle>();
        var obstacles = new List<Triangle>();
        foreach (MeshFilter filter in roots.SelectMany(root => root.GetComponentsInChildren<MeshFilter>()))
        {
            if (filter.name is "Grass" or "Water" or Nature.ChunkPartName)
                continue;
            List<Triangle> target = filter.name.StartsWith("Ground") ? terrain : obstacles;
            target.AddRange(Triangle.FromMesh(filter.sharedMesh!, filter.transform.localToWorldMatrix));
        }
        return NavMeshBaker.Bake(new() { Area = area, MinGroundHeight = 0.25f }, terrain, obstacles);
    }
}
