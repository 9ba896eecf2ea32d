using Baking;
using Engine;

namespace SampleScene.Places;

/// <summary>Creates the navigation mesh of the village and its surroundings.</summary>
static class Walkable
{
    /// <summary>The village and its meadows, from the shore to the chapel.</summary>
    static readonly Rect area = new(-32f, -48f, 132f, 144f);

    public static byte[] Bake(List<SceneObject> roots)
    {
        var land = new List<Triangle>();
        var things = new List<Triangle>();
        foreach (MeshFilter filter in roots.SelectMany(root => root.GetComponentsInChildren<MeshFilter>()))
        {
            if (filter.name is "Grass" or "Water" or Nature.PartOfGround)
                continue;
            List<Triangle> kind = filter.name.StartsWith("Ground") ? land : things;
            kind.AddRange(Triangle.Of(filter.sharedMesh!, filter.transform.localToWorldMatrix));
        }
        return NavMeshBaker.Bake(new() { Area = area, Shore = 0.25f }, land, things);
    }
}
