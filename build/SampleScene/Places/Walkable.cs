using Baking;
using Engine;

namespace SampleScene.Places;

/// <summary>Where people can walk in the village and around it.</summary>
static class Walkable
{
    /// <summary>The village with its meadows, from the shore up to the chapel.</summary>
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
