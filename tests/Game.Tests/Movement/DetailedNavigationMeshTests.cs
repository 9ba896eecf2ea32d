/*
 * Bakes a rippled floor from a fine grid of triangles and walks a unit across it. Bake samples
 * GroundPoint to build the mesh, and the walking test calls the same function for the expected
 * height, so mesh and check cannot drift apart. The mesh is assigned to the active scene, so
 * Dispose replaces it with an empty one before the base class cleans up.
 */
using Baking;
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Movement;

/// <summary>Tests terrain with more triangles than a tile of the default size can store.</summary>
public sealed class DetailedNavigationMeshTests : EngineTest
{
    public override void Dispose()
    {
        NavigationMeshes.AssignMesh(SceneManager.activeScene, []);
        TakeProblem();
        base.Dispose();
    }

    [Fact]
    public void UnitFollowsDetailedGround()
    {
        NavigationMeshes.AssignMesh(SceneManager.activeScene, Bake(size: 12f, step: 0.5f));
        var unit = new SceneObject("Unit").AddComponent<SandboxMoveComponent>();
        unit.SetSpeed(4f);
        unit.SetPosition(GroundPoint(1f, 1f));
        Assert.True(unit.MoveToPosition(GroundPoint(11f, 10f), 0f));
        // The straight distance is about 13.5 units, or 3.4 seconds at speed 4. The 400 frames
        // last 6.7 seconds, so the unit must also stay at its target.
        for (int i = 0; i < 400; i++)
        {
            Frame.Run(1f / 60f);
            Vector3 position = unit.transform.position;
            Assert.InRange(position.y - GroundPoint(position.x, position.z).y, -0.05f, 0.05f);
        }
        Assert.InRange((unit.transform.position - GroundPoint(11f, 10f)).magnitude, 0f, 0.05f);
    }

    [Fact]
    public void TooDetailedGroundIsRejectedWithPosition() =>
        Assert.Matches(
            @"^The ground near \([\d., ]+\) has too many small triangles",
            Assert.Throws<NavMeshException>(() => Bake(size: 2f, step: 0.02f)).Message
        );

    static byte[] Bake(float size, float step)
    {
        var ground = new List<Triangle>();
        // Rounding matters because a quotient just below a whole number would lose a cell in the
        // cast: 2 / 0.02 must give 100 cells per side, which makes 20,000 triangles.
        int count = (int)MathF.Round(size / step);
        for (int x = 0; x < count; x++)
        for (int z = 0; z < count; z++)
        {
            Vector3 a = GroundPoint(x * step, z * step),
                b = GroundPoint(x * step, (z + 1) * step),
                c = GroundPoint((x + 1) * step, (z + 1) * step),
                d = GroundPoint((x + 1) * step, z * step);
            ground.AddRange([new(a, b, c), new(a, c, d)]);
        }
        return NavMeshBaker.Bake(new() { Area = new(0f, 0f, size, size) }, ground, []);
    }

    /// <summary>Returns a point of the ground, which has a ridge every 4 meters.</summary>
    static Vector3 GroundPoint(float x, float z) => new(x, MathF.Abs(x % 4f - 2f) * 0.25f, z);
}
