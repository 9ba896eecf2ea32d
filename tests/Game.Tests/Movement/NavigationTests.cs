/*
 * Bakes a floor with obstacles, places a unit on it and checks where the unit goes, how far it
 * walks and what it reports. The constructor assigns the shared mesh and puts the unit at (3, 0,
 * 3) before each test, and Dispose removes the mesh again. Most tests give a move command and then
 * call RunUntilStopped, which runs frames and checks each position against the same wall, hut and
 * slope that Bake builds. A test that bakes the floor elsewhere must set floorOrigin first,
 * because those checks use positions relative to it.
 */
using Baking;
using Engine;
using EngineTests;
using Interpreter.Binding;
using Interpreter.Runtime;
using Tests.Scripts;
using VoskEngine;

namespace GameTests.Movement;

/// <summary>
/// Tests movement on a floor of 30 by 30 units. A wall with a gap at one end crosses it, a slope rises behind the wall, and a hut
/// cannot be entered.
/// </summary>
public sealed class NavigationTests : EngineTest
{
    const float Step = 1f / 60f;

    /// <summary>
    /// Baked once and shared by the tests, since the floor at the origin is the same for nearly all
    /// of them.
    /// </summary>
    static readonly byte[] tiles = Bake(Vector3.zero);

    readonly SandboxMoveComponent unit;

    /// <summary>The position of the floor's corner with the lowest x and z.</summary>
    Vector3 floorOrigin;

    public NavigationTests()
    {
        NavigationMeshes.AssignMesh(SceneManager.activeScene, tiles);
        // A unit may be configured before it is activated.
        unit = new SceneObject("Unit", active: false).AddComponent<SandboxMoveComponent>();
        unit.SetSpeed(4f);
        unit.sceneObject.SetActive(true);
        unit.SetPosition(new(3f, 0f, 3f));
    }

    public override void Dispose()
    {
        // The callback test claims the main thread inside the delegate that it passes to
        // Python.Run, so it is claimed again here before the scene's mesh is changed.
        MainThread.Claim();
        NavigationMeshes.AssignMesh(SceneManager.activeScene, []);
        TakeProblem();
        base.Dispose();
    }

    static byte[] Bake(Vector3 origin)
    {
        // Cells of 2 units put grid lines at z = 18, where the slope begins. The flat triangles
        // therefore match GroundPoint everywhere, not only at their corners.
        var ground = new List<Triangle>();
        for (int x = 0; x < 30; x += 2)
        for (int z = 0; z < 30; z += 2)
        {
            Vector3 a = origin + GroundPoint(x, z),
                b = origin + GroundPoint(x, z + 2),
                c = origin + GroundPoint(x + 2, z + 2),
                d = origin + GroundPoint(x + 2, z);
            ground.AddRange([new(a, b, c), new(a, c, d)]);
        }
        return NavMeshBaker.Bake(
            new() { Area = new(origin.x, origin.z, 30f, 30f) },
            ground,
            [
                .. Box(origin + new Vector3(0f, 0f, 14f), origin + new Vector3(24f, 2f, 14.6f)),
                .. Box(origin + new Vector3(8f, 0f, 4f), origin + new Vector3(12f, 3f, 8f)),
            ]
        );
    }

    /// <summary>
    /// The ground is level up to z = 18 and then rises by a quarter: z = 27 gives a height of 2.25.
    /// </summary>
    static Vector3 GroundPoint(float x, float z) => new(x, Math.Max(z - 18f, 0f) * 0.25f, z);

    static IEnumerable<Triangle> Box(Vector3 min, Vector3 max)
    {
        // The bits of a corner's index choose its coordinates: 1 for the upper x, 2 for the upper
        // y, 4 for the upper z. Corner 5 thus has the upper x and z and the lower y.
        Vector3[] c =
        [
            .. Enumerable
                .Range(0, 8)
                .Select(i => new Vector3((i & 1) > 0 ? max.x : min.x, (i & 2) > 0 ? max.y : min.y, (i & 4) > 0 ? max.z : min.z)),
        ];
        // Each side lists its corners in order around the edge, so neighbours differ in one bit.
        // The split into two triangles along the first and third corner relies on this; the order
        // 0, 1, 2, 3 would cross itself.
        int[][] sides =
        [
            [0, 1, 3, 2],
            [4, 5, 7, 6],
            [0, 1, 5, 4],
            [2, 3, 7, 6],
            [0, 2, 6, 4],
            [1, 3, 7, 5],
        ];
        return sides.SelectMany(s => new Triangle[] { new(c[s[0]], c[s[1]], c[s[2]]), new(c[s[0]], c[s[2]], c[s[3]]) });
    }

    /// <summary>Runs frames until the unit stops. Returns the distance that it walked.</summary>
    float RunUntilStopped()
    {
        float length = 0f;
        // The limit of 3000 frames is 50 seconds, enough for 200 units at speed 4. A unit that
        // never rests ends in the exception instead of an endless loop.
        for (int i = 0; i < 3000; i++)
        {
            Vector3 previousPosition = unit.transform.position;
            Frame.Run(Step);
            length += (unit.transform.position - previousPosition).magnitude;
            Vector3 position = unit.transform.position - floorOrigin;
            Assert.False(position is { x: < 24f, z: > 14f and < 14.6f }, $"the unit walks through the wall at {position}");
            Assert.False(position is { x: > 8f and < 12f, z: > 4f and < 8f }, $"the unit walks through the hut at {position}");
            Assert.InRange(position.y - GroundPoint(position.x, position.z).y, -0.05f, 0.05f);
            // The first two frames cannot end the run, so a unit that has not yet started to move
            // is not taken for one that has stopped.
            if (i > 1 && unit.transform.position.Equals(previousPosition))
                return length;
        }
        throw new InvalidOperationException("The unit never stops.");
    }

    [Fact]
    public void PathAvoidsWallsAndEndsAtTarget()
    {
        Vector3 target = GroundPoint(5f, 27f);
        Assert.True(unit.IsCanArrive(target));
        Assert.True(unit.MoveToPosition(target, 0f));
        // The path leads straight to the gap and back behind the wall.
        Assert.InRange(RunUntilStopped(), 46f, 52f);
        // The shortest way around the corner of the hut at (8, 8) and the end of the wall at x =
        // 24 is about 47.6 units, while the straight line is only about 24.
        AssertPosition(target, 0.05f);

        // A range of 2 lets the unit stop early. The next command has range 0 and must cover the
        // rest.
        Assert.True(unit.MoveToPosition(GroundPoint(20f, 27f), 2f));
        RunUntilStopped();
        AssertPosition(GroundPoint(20f, 27f), 2.1f);
        unit.MoveToPositionTest(GroundPoint(20f, 27f), 0f);
        RunUntilStopped();
        AssertPosition(GroundPoint(20f, 27f), 0.05f);
        // The scene is replaced by a scene with the same navigation mesh.
        NavigationMeshes.AssignMesh(SceneManager.activeScene, tiles);
        Assert.True(unit.IsCanArrive(target));
        // The target is the current position.
        Assert.True(unit.MoveToPosition(unit.transform.position, 0f));
        Assert.InRange(RunUntilStopped(), 0f, 0.1f);
    }

    [Theory]
    [InlineData(100f, 100f)]
    [InlineData(-200f, 50f)]
    public void UnitWalksOnGroundFarFromOrigin(float x, float z)
    {
        // Must be set before the unit runs, because RunUntilStopped subtracts it from each
        // position.
        floorOrigin = new(x, 0f, z);
        NavigationMeshes.AssignMesh(SceneManager.activeScene, Bake(floorOrigin));
        unit.SetPosition(floorOrigin + new Vector3(3f, 0f, 3f));
        Assert.True(unit.MoveToPosition(floorOrigin + GroundPoint(5f, 27f), 0f));
        Assert.InRange(RunUntilStopped(), 46f, 52f);
        AssertPosition(floorOrigin + GroundPoint(5f, 27f), 0.05f);
    }

    [Fact]
    public void LongFrameDoesNotMoveUnitThroughWall()
    {
        unit.SetSpeed(8f);
        unit.MoveToPosition(GroundPoint(5f, 27f), 0f);
        for (int i = 0; i < 30; i++)
        {
            Vector3 previousPosition = unit.transform.position;
            Frame.Run(0.3);
            // Speed 8 allows 2.4 units in a frame of 0.3 seconds. Thirty such frames cover 72
            // units, more than the whole path needs.
            Assert.InRange((unit.transform.position - previousPosition).magnitude, 0f, 2.6f);
        }
        AssertPosition(GroundPoint(5f, 27f), 0.05f);
    }

    [Fact]
    public void DisplacedUnitFindsNewPath()
    {
        unit.SetPosition(GroundPoint(5f, 27f));
        unit.MoveToPosition(new(5f, 0f, 3f), 0f);
        // The start is behind the wall, so z falls below 10 only after the unit has passed the
        // gap. Moving it back to z = 20 makes the rest of its old path useless.
        while (unit.transform.position.z > 10f)
            Frame.Run(Step);
        unit.transform.position = GroundPoint(5f, 20f);
        // This frame lies outside the measured distance. The new way through the gap is about 43
        // units.
        Frame.Run(Step);
        Assert.InRange(RunUntilStopped(), 36f, 50f);
        AssertPosition(new(5f, 0f, 3f), 0.05f);
    }

    [Fact]
    public void UnitStaysOnGroundInSlowMotion()
    {
        unit.SetPosition(GroundPoint(28f, 28f));
        unit.MoveToPosition(GroundPoint(18f, 18f), 0f);
        // The frames add up to 0.002 seconds, in which the unit may walk only 0.008 units. A
        // larger deviation means that tiny steps push it off the slope.
        for (int i = 0; i < 20; i++)
            Frame.Run(1e-4);
        AssertPosition(GroundPoint(28f, 28f), 0.02f);
    }

    [Fact]
    public void UnitStopsAtEdgeIfTargetHasNoGround()
    {
        // The result is false, yet the unit still walks to the edge of the floor at x = 0 and
        // stops just inside it.
        Assert.False(unit.MoveToPosition(new(-9f, 0f, 3f), 1f));
        RunUntilStopped();
        AssertPosition(new(0.35f, 0f, 3f), 0.3f);
        Assert.False(unit.IsCanArrive(new(90f, 0f, 3f)));
        Assert.Empty(unit.GetPath(new(90f, 0f, 3f)));
        // The target is inside the hut: the nearest ground is outside.
        Assert.True(unit.MoveToPosition(new(10f, 0f, 6f), 0f));
        RunUntilStopped();
    }

    /// <summary>A unit may outlive its scene, or be moved to a position without a path to the target.</summary>
    [Theory]
    [InlineData(false, "[True]")]
    [InlineData(true, "[False]")]
    public void StopCallbackReportsWhetherUnitArrived(bool losesGround, string expectedCalls) =>
        Python.Run(() =>
        {
            MainThread.Claim();
            using PyObject script = VAzaviz.CreateModule(
                "walker",
                "calls = []\ndef stop(position, direction, arrived):\n    calls.append(arrived)"
            );
            unit.SetMoveCallback(null, null, script.Get("stop"));
            unit.MoveToPosition(GroundPoint(20f, 3f), 0.2f);
            Frame.Run(Step);
            if (losesGround)
            {
                NavigationMeshes.AssignMesh(SceneManager.activeScene, []);
                TakeProblem();
            }
            // Ten seconds are enough for 40 units, and the target is 17 away. Comparing the whole
            // list also proves that the callback ran exactly once.
            for (int i = 0; i < 600; i++)
                Frame.Run(Step);
            Assert.Equal(expectedCalls, script.Get("calls").ToString());
        });

    [Fact]
    public void DirectionalMovementStopsOnCommand()
    {
        Assert.True(unit.MoveToByDir(new(1f, 0f, 0f)));
        // Five seconds at speed 4 are at most 20 units, so the unit cannot get past x = 23.
        for (int i = 0; i < 300; i++)
            Frame.Run(Step);
        Assert.InRange(unit.transform.position.x, 0.2f, 29.8f);
        Assert.True((unit.transform.position - new Vector3(3f, 0f, 3f)).magnitude > 1f);
        unit.StopMove();
        Vector3 stopPosition = unit.transform.position;
        Frame.Run(Step);
        Assert.Equal(stopPosition, unit.transform.position);
    }

    void AssertPosition(Vector3 expected, float maxDistance) =>
        Assert.True(
            (unit.transform.position - expected).magnitude < maxDistance,
            $"the unit is at {unit.transform.position}, not {expected}"
        );
}
