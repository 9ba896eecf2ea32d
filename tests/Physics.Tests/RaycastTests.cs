/*
 * Checks raycasts against box, capsule and mesh colliders, mostly through HitDistance, which
 * returns null for a miss, and AssertDistance, which compares with a small tolerance. No test runs
 * a frame, so every ray must already see the moves, scalings, mesh changes and destructions made
 * just before it. Expected distances are worked out from the shapes, except for the height field,
 * where TriangleDistance tests each triangle independently of the physics code.
 */
using Engine;
using EngineTests;

namespace PhysicsTests;

public sealed class RaycastTests : EngineTest
{
    [Fact]
    public void BoxIsHitAtCurrentTransform()
    {
        // The box is 4 deep around z = 10, so its near side is at 8. After the rotation by 90
        // degrees, its width of 2 lies along z and the near side is at 9.
        BoxCollider box = AddCollider<BoxCollider>(new(0f, 0f, 10f));
        box.size = new(2f, 2f, 4f);
        AssertDistance(8f, HitDistance(Vector3.zero, Vector3.forward));

        // The box was moved, rotated, scaled and mirrored by its parent in the same frame as the raycast.
        box.transform.rotation = Quaternion.Euler(0f, 90f, 0f);
        AssertDistance(9f, HitDistance(Vector3.zero, Vector3.forward));
        Transform parent = new SceneObject("parent").transform;
        box.transform.SetParent(parent);
        parent.localScale = new(1f, 1f, -2f);
        Assert.Null(HitDistance(Vector3.zero, Vector3.forward));
        // The parent's scale of -2 moves the center to z = -20 and doubles the depth from 2 to 4,
        // so the near side is 18 away in the opposite direction.
        AssertDistance(18f, HitDistance(Vector3.zero, Vector3.back));

        Assert.Null(HitDistance(new(0f, 0f, -20f), Vector3.back)); // starts inside the box
        // The box begins at 18, just beyond the length of this ray.
        Assert.Null(HitDistance(Vector3.zero, Vector3.back, length: 17f));
        box.transform.localScale = Vector3.zero;
        Assert.Null(HitDistance(Vector3.zero, Vector3.back));
        box.enabled = false;
        Assert.Null(HitDistance(Vector3.zero, Vector3.back));

        // The box moves while it is disabled.
        box.transform.localScale = Vector3.one;
        parent.localScale = Vector3.one;
        box.enabled = true;
        // With both scales back at one, the box is at z = 10 again and still rotated. This fails
        // if changes made while the collider was disabled are lost when it is enabled.
        AssertDistance(9f, HitDistance(Vector3.zero, Vector3.forward));
        box.enabled = false;
        box.transform.position = new(0f, 5f, 20f);
        box.enabled = true;
        AssertDistance(19f, HitDistance(new(0f, 5f, 0f), Vector3.forward));
    }

    [Theory]
    [InlineData(0f, 0.5f, 9.5f)] // the cylindrical part
    [InlineData(0f, 1.4f, 9.7f)] // the round end: 0.4 above its center, where the half width is 0.3
    [InlineData(0f, 1.6f, null)]
    [InlineData(0.6f, 0f, null)]
    public void CapsuleIsHitWithRoundEnds(float x, float y, float? expectedDistance)
    {
        // The radius keeps its default, and the expected values rely on it being 0.5. With a
        // height of 3, the ends reach 1.5 from the center, so a ray at y = 1.6 passes above and
        // one at x = 0.6 passes beside it.
        CapsuleCollider capsule = AddCollider<CapsuleCollider>(new(0f, 0f, 10f));
        capsule.height = 3f;
        // A null expectation stays null when 3000 is added below, so the same lines also check the
        // misses.
        AssertDistance(expectedDistance, HitDistance(new(x, y, 0f), Vector3.forward));
        // Also from far away, and along the axis of the capsule.
        AssertDistance(expectedDistance + 3000f, HitDistance(new(x, y, -3000f), Vector3.forward));
        AssertDistance(8.5f, HitDistance(new(0f, 10f, 10f), Vector3.down));
        AssertDistance(8.5f, HitDistance(new(0f, -10f, 10f), Vector3.up));
    }

    /// <summary>Compares raycasts against a height field with a test of every triangle.</summary>
    [Fact]
    public void MeshRaycastMatchesTriangleTest()
    {
        const int CellsPerSide = 40;
        var random = new System.Random(7);
        var vertices = new Vector3[(CellsPerSide + 1) * (CellsPerSide + 1)];
        // The vertices form a grid of 41 by 41 with a spacing of 1. The remainder gives x, the
        // integer division gives z, and the height is random between 0 and 3.
        for (int i = 0; i < vertices.Length; i++)
            vertices[i] = new(i % (CellsPerSide + 1), random.NextSingle() * 3f, i / (CellsPerSide + 1));
        var triangles = new List<int>();
        // Each vertex that is not in the last column or row starts a cell of two triangles. For i
        // = 0 these are (0, 41, 1) and (1, 41, 42), whose order makes the normals point up, toward
        // the rays.
        for (int i = 0; i < CellsPerSide * (CellsPerSide + 1); i++)
            if (i % (CellsPerSide + 1) < CellsPerSide)
                triangles.AddRange([i, i + CellsPerSide + 1, i + 1, i + 1, i + CellsPerSide + 1, i + CellsPerSide + 2]);
        MeshCollider ground = AddCollider<MeshCollider>(new(5f, 0f, 0f));
        Assert.Null(HitDistance(new(10f, 10f, 10f), Vector3.down)); // the mesh is assigned later
        // The collider has no mesh of its own and must pick up the one from a filter that is added
        // after it.
        ground.sceneObject.AddComponent<MeshFilter>().sharedMesh = new Mesh() { vertices = vertices, triangles = [.. triangles] };

        int hitCount = 0;
        for (int n = 0; n < 500; n++)
        {
            // The rays start above the highest possible vertex and within the mesh, which the
            // collider's position shifts by 5 along x. The targets spread over twice its size, so
            // some rays leave the area before they come down to it.
            var from = new Vector3(random.NextSingle() * CellsPerSide + 5f, 10f, random.NextSingle() * CellsPerSide);
            var to = new Vector3(random.NextSingle() * CellsPerSide * 2f, 0f, random.NextSingle() * CellsPerSide * 2f);
            float expected = float.PositiveInfinity;
            for (int i = 0; i < triangles.Count; i += 3)
                expected = Math.Min(
                    expected,
                    TriangleDistance(
                        from,
                        (to - from).normalized,
                        [.. triangles[i..(i + 3)].Select(c => vertices[c] + new Vector3(5f, 0f, 0f))]
                    )
                );
            // The direction is not normalized here, while the expected value uses a unit vector.
            // Both agree only if the hit distance is measured in world units and not in multiples
            // of the direction.
            float? actual = HitDistance(from, to - from);
            hitCount += actual is null ? 0 : 1;
            AssertDistance(float.IsInfinity(expected) ? null : expected, actual);
        }
        // The limits make sure that the comparison covers many hits and at least one miss.
        Assert.InRange(hitCount, 100, 499);
    }

    [Fact]
    public void FlatBoxIsHitButEmptyMeshIsNot()
    {
        BoxCollider box = AddCollider<BoxCollider>(new(0f, 0f, 10f));
        box.transform.localScale = new(2f, 2f, 0f);
        // A scale of 2 gives the box a half width of 1, so 0.9 is inside and 1.1 is outside. A
        // depth of zero alone must not make it disappear.
        AssertDistance(10f, HitDistance(new(0.9f, 0f, 0f), Vector3.forward));
        Assert.Null(HitDistance(new(1.1f, 0f, 0f), Vector3.forward));
        // The empty mesh lies between the ray's start and the box, so a false hit on it would give
        // a shorter distance than 10.
        AddCollider<MeshCollider>(new(0f, 0f, 5f)).sharedMesh = new Mesh();
        AssertDistance(10f, HitDistance(Vector3.zero, Vector3.forward));
    }

    [Fact]
    public void RaycastAllReturnsSortedHitsInLayers()
    {
        BoxCollider[] boxes = Enumerable.Range(1, 300).Select(i => AddCollider<BoxCollider>(new(0f, 0f, i * 5f))).ToArray();
        boxes[1].sceneObject.layer = 3;
        var ray = new Ray(Vector3.zero, Vector3.forward);
        // The unit boxes are 5 apart, and the near side of the tenth is at 49.5, just within the
        // length of 50. The box in layer 3 is included because no mask is given.
        Assert.Equal(boxes[..10], Physics.RaycastAll(ray, 50f).Select(hit => hit.collider));
        Assert.True(Physics.Raycast(ray, out RaycastHit hit, 50f, 1 << 3));
        Assert.Equal((boxes[1].transform, 9.5f), (hit.transform, hit.distance));
        AssertNear(new(0f, 0f, 9.5f), hit.point);

        // The tree finds the remaining colliders after any moves and destructions. A NaN position does not affect other
        // colliders.
        boxes[2].transform.position = new(float.NaN, 0f, 0f);
        // Odd boxes go to x = 100, away from the ray. Even ones stay on it, but in reverse order:
        // index 4 moves to z = 2980 and index 298 to z = 1510. Results in the order of creation
        // would therefore fail the comparison.
        for (int i = 3; i < 300; i++)
            if (i % 3 == 0)
                Engine.Object.Destroy(boxes[i].sceneObject);
            else
                boxes[i].transform.position = new(i % 2 * 100f, 0f, 3000f - i * 5f);
        // The destroyed colliders are removed immediately, before the frame ends.
        var remaining = boxes.Where((c, i) => i < 2 || i > 2 && i % 3 != 0 && i % 2 == 0);
        Assert.Equal(remaining.OrderBy(c => c.transform.position.z), Physics.RaycastAll(ray).Select(hit => hit.collider));
    }

    static T AddCollider<T>(Vector3 position)
        where T : Collider
    {
        var sceneObject = new SceneObject(typeof(T).Name);
        sceneObject.transform.position = position;
        return sceneObject.AddComponent<T>();
    }

    static float? HitDistance(Vector3 from, Vector3 direction, float length = float.PositiveInfinity) =>
        Physics.Raycast(new(from, direction), out RaycastHit hit, length) ? hit.distance : null;

    static void AssertDistance(float? expected, float? actual)
    {
        // Both must be hits or both misses. After this check, a present expected value guarantees
        // that the actual one can be read.
        Assert.Equal(expected.HasValue, actual.HasValue);
        if (expected is { } distance)
            Assert.Equal(distance, actual!.Value, 2e-3f);
    }

    /// <summary>Returns the distance at which a ray hits a triangle, or infinity if it misses the triangle.</summary>
    static float TriangleDistance(Vector3 from, Vector3 direction, Vector3[] vertices)
    {
        var normal = Vector3.Cross(vertices[1] - vertices[0], vertices[2] - vertices[0]);
        // The length of the normal cancels out, so it need not be normalized. A ray parallel to
        // the plane divides by zero, but the infinite or undefined result still ends as infinity
        // below.
        float distance = Vector3.Dot(vertices[0] - from, normal) / Vector3.Dot(direction, normal);
        Vector3 point = from + direction * distance;
        // The point is outside if it lies on the outer side of any edge. The comparison uses the
        // triangle's own normal, so the order of the vertices does not matter, and a point exactly
        // on an edge counts as a hit.
        for (int i = 0; i < 3; i++)
            if (Vector3.Dot(Vector3.Cross(vertices[(i + 1) % 3] - vertices[i], point - vertices[i]), normal) < 0f)
                return float.PositiveInfinity;
        // A negative distance means that the triangle's plane is behind the start of the ray.
        return distance >= 0f ? distance : float.PositiveInfinity;
    }
}
