using Engine;
using EngineTests;

namespace PhysicsTests;

public sealed class RaycastTests : EngineTest
{
    [Fact]
    public void ShapesAreHitWhereTheyStandWithTheirScale()
    {
        BoxCollider box = Place<BoxCollider>(new(0f, 0f, 10f));
        box.size = new(2f, 2f, 4f);
        AssertDistance(8f, Distance(Vector3.zero, Vector3.forward));

        // The box was moved, rotated, scaled and mirrored by its parent in the same frame as the raycast.
        box.transform.rotation = Quaternion.Euler(0f, 90f, 0f);
        AssertDistance(9f, Distance(Vector3.zero, Vector3.forward));
        Transform parent = new SceneObject("parent").transform;
        box.transform.SetParent(parent);
        parent.localScale = new(1f, 1f, -2f);
        Assert.Null(Distance(Vector3.zero, Vector3.forward));
        AssertDistance(18f, Distance(Vector3.zero, Vector3.back));

        Assert.Null(Distance(new(0f, 0f, -20f), Vector3.back)); // starts inside the box
        Assert.Null(Distance(Vector3.zero, Vector3.back, length: 17f));
        box.transform.localScale = Vector3.zero;
        Assert.Null(Distance(Vector3.zero, Vector3.back));
        box.enabled = false;
        Assert.Null(Distance(Vector3.zero, Vector3.back));

        // The box moves while it is disabled.
        box.transform.localScale = Vector3.one;
        parent.localScale = Vector3.one;
        box.enabled = true;
        AssertDistance(9f, Distance(Vector3.zero, Vector3.forward));
        box.enabled = false;
        box.transform.position = new(0f, 5f, 20f);
        box.enabled = true;
        AssertDistance(19f, Distance(new(0f, 5f, 0f), Vector3.forward));
    }

    [Theory]
    [InlineData(0f, 0.5f, 9.5f)] // the cylindrical part
    [InlineData(0f, 1.4f, 9.7f)] // the round end: 0.4 above its center, where the half width is 0.3
    [InlineData(0f, 1.6f, null)]
    [InlineData(0.6f, 0f, null)]
    public void CapsulesHaveRoundEnds(float x, float y, float? distance)
    {
        CapsuleCollider capsule = Place<CapsuleCollider>(new(0f, 0f, 10f));
        capsule.height = 3f;
        AssertDistance(distance, Distance(new(x, y, 0f), Vector3.forward));
        // Also from far away, and along the axis of the capsule.
        AssertDistance(distance + 3000f, Distance(new(x, y, -3000f), Vector3.forward));
        AssertDistance(8.5f, Distance(new(0f, 10f, 10f), Vector3.down));
        AssertDistance(8.5f, Distance(new(0f, -10f, 10f), Vector3.up));
    }

    /// <summary>Compares raycasts against a height field with a test of every triangle.</summary>
    [Fact]
    public void MeshesAreHitLikeTheirTriangles()
    {
        const int Side = 40;
        var random = new System.Random(7);
        var corners = new Vector3[(Side + 1) * (Side + 1)];
        for (int i = 0; i < corners.Length; i++)
            corners[i] = new(i % (Side + 1), random.NextSingle() * 3f, i / (Side + 1));
        var triangles = new List<int>();
        for (int i = 0; i < Side * (Side + 1); i++)
            if (i % (Side + 1) < Side)
                triangles.AddRange([i, i + Side + 1, i + 1, i + 1, i + Side + 1, i + Side + 2]);
        MeshCollider ground = Place<MeshCollider>(new(5f, 0f, 0f));
        Assert.Null(Distance(new(10f, 10f, 10f), Vector3.down)); // the mesh is assigned later
        ground.sceneObject.AddComponent<MeshFilter>().sharedMesh = new Mesh() { vertices = corners, triangles = [.. triangles] };

        int hits = 0;
        for (int n = 0; n < 500; n++)
        {
            var from = new Vector3(random.NextSingle() * Side + 5f, 10f, random.NextSingle() * Side);
            var to = new Vector3(random.NextSingle() * Side * 2f, 0f, random.NextSingle() * Side * 2f);
            float expected = float.PositiveInfinity;
            for (int i = 0; i < triangles.Count; i += 3)
                expected = Math.Min(
                    expected,
                    HitTriangle(
                        from,
                        (to - from).normalized,
                        [.. triangles[i..(i + 3)].Select(c => corners[c] + new Vector3(5f, 0f, 0f))]
                    )
                );
            float? found = Distance(from, to - from);
            hits += found is null ? 0 : 1;
            AssertDistance(float.IsInfinity(expected) ? null : expected, found);
        }
        Assert.InRange(hits, 100, 499);
    }

    [Fact]
    public void WhatIsFlatIsHitAndAMeshWithoutTrianglesIsNot()
    {
        BoxCollider box = Place<BoxCollider>(new(0f, 0f, 10f));
        box.transform.localScale = new(2f, 2f, 0f);
        AssertDistance(10f, Distance(new(0.9f, 0f, 0f), Vector3.forward));
        Assert.Null(Distance(new(1.1f, 0f, 0f), Vector3.forward));
        Place<MeshCollider>(new(0f, 0f, 5f)).sharedMesh = new Mesh();
        AssertDistance(10f, Distance(Vector3.zero, Vector3.forward));
    }

    [Fact]
    public void AllHitsComeInOrderAndOnlyFromTheLayersAskedFor()
    {
        BoxCollider[] all = Enumerable.Range(1, 300).Select(i => Place<BoxCollider>(new(0f, 0f, i * 5f))).ToArray();
        all[1].sceneObject.layer = 3;
        var ray = new Ray(Vector3.zero, Vector3.forward);
        Assert.Equal(all[..10], Physics.RaycastAll(ray, 50f).Select(hit => hit.collider));
        Assert.True(Physics.Raycast(ray, out RaycastHit hit, 50f, 1 << 3));
        Assert.Equal((all[1].transform, 9.5f), (hit.transform, hit.distance));
        AssertNear(new(0f, 0f, 9.5f), hit.point);

        // The tree finds the remaining colliders after any moves and destructions. A NaN position does not affect other
        // colliders.
        all[2].transform.position = new(float.NaN, 0f, 0f);
        for (int i = 3; i < 300; i++)
            if (i % 3 == 0)
                Engine.Object.Destroy(all[i].sceneObject);
            else
                all[i].transform.position = new(i % 2 * 100f, 0f, 3000f - i * 5f);
        // The destroyed colliders are removed immediately, before the frame ends.
        var left = all.Where((c, i) => i < 2 || i > 2 && i % 3 != 0 && i % 2 == 0);
        Assert.Equal(left.OrderBy(c => c.transform.position.z), Physics.RaycastAll(ray).Select(hit => hit.collider));
    }

    static T Place<T>(Vector3 position)
        where T : Collider
    {
        var o = new SceneObject(typeof(T).Name);
        o.transform.position = position;
        return o.AddComponent<T>();
    }

    static float? Distance(Vector3 from, Vector3 direction, float length = float.PositiveInfinity) =>
        Physics.Raycast(new(from, direction), out RaycastHit hit, length) ? hit.distance : null;

    static void AssertDistance(float? expected, float? actual)
    {
        Assert.Equal(expected.HasValue, actual.HasValue);
        if (expected is { } distance)
            Assert.Equal(distance, actual!.Value, 2e-3f);
    }

    /// <summary>
    /// Tests the intersection with the plane of the triangle, then the side of each edge on which the point is.
    /// </summary>
    static float HitTriangle(Vector3 from, Vector3 along, Vector3[] corners)
    {
        var normal = Vector3.Cross(corners[1] - corners[0], corners[2] - corners[0]);
        float distance = Vector3.Dot(corners[0] - from, normal) / Vector3.Dot(along, normal);
        Vector3 point = from + along * distance;
        for (int i = 0; i < 3; i++)
            if (Vector3.Dot(Vector3.Cross(corners[(i + 1) % 3] - corners[i], point - corners[i]), normal) < 0f)
                return float.PositiveInfinity;
        return distance >= 0f ? distance : float.PositiveInfinity;
    }
}
