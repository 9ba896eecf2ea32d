using Baking.Bricks;
using Engine;
using NimbraRenderer.GlobalSDF;

namespace RenderFeaturesTests.DistanceField;

/// <summary>Tests the distance field around the houses of the sample scene, with the baked bricks of the content.</summary>
public class VillageTests : DistanceFieldTest
{
    readonly Dictionary<Mesh, TriangleTree> trees = [];

    [Fact]
    public void FieldMatchesVillageHouses()
    {
        SceneManager.LoadScene("Sample", LoadSceneMode.Additive);
        foreach (Renderer renderer in SceneObject.FindComponents<Renderer>())
            renderer.enabled = renderer.GetComponent<GlobalSDFObject>() is not null;
        Engine.Object.DestroyImmediate(SceneObject.Find("Main Camera")!);
        camera.transform.position = new(8f, 5f, 4f);
        RenderFrame();
        GlobalSDFObject[] shapes = [.. SceneObject.FindComponents<GlobalSDFObject>()];
        // The bricks are loaded from files in the background.
        RunFramesUntil(() =>
        {
            RenderFrame();
            return Array.TrueForAll(shapes, shape => shape.CoveredArea is not null || !shape.InsideGlobalSDFi(3));
        });
        AssertDistances();
    }

    /// <summary>
    /// Returns the signed distance of a position from the surface of a house. Houses are scaled uniformly, so the x component
    /// of the scale is sufficient.
    /// </summary>
    protected override float Distance(Transform shape, Vector3 position)
    {
        Mesh mesh = shape.GetComponent<MeshFilter>()!.sharedMesh!;
        if (!trees.TryGetValue(mesh, out TriangleTree? tree))
            trees[mesh] = tree = new(mesh);
        const float MaxDistance = 5f;
        Vector3 localPosition = shape.InverseTransformPoint(position);
        float distance = tree.Distance(localPosition, MaxDistance);
        return (distance < MaxDistance && tree.IsInside(localPosition) ? -distance : distance) * shape.lossyScale.x;
    }
}
