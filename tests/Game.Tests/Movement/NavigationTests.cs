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

    static readonly byte[] tiles = Bake(Vector3.zero);

    readonly SandboxMoveComponent unit;

    /// <summary>The position of the floor's lower corner.</summary>
    Vector3 corner;

    public NavigationTests()
    {
        NavigationMesh.Use(SceneManager.activeScene, tiles);
        // A unit may be configured before it is activated.
        unit = new SceneObject("Unit", active: false).AddComponent<SandboxMoveComponent>();
        unit.SetSpeed(4f);
        unit.sceneObject.SetActive(true);
        unit.SetPosition(new(3f, 0f, 3f));
    }

    public override void Dispose()
    {
        MainThread.Claim();
        NavigationMesh.Use(SceneManager.activeScene, []);
        TakeProblem();
        base.Dispose();
    }

    static byte[] Bake(Vector3 corner)
    {
        var land = new List<Triangle>();
        for (int x = 0; x < 30; x += 2)
        for (int z = 0; z < 30; z += 2)
        {
            Vector3 a = corner + On(x, z),
                b = corner + On(x, z + 2),
                c = corner + On(x + 2, z + 2),
                d = corner + On(x + 2, z);
            land.AddRange([new(a, b, c), new(a, c, d)]);
        }
        return NavMeshBaker.Bake(
            new() { Area = new(corner.x, corner.z, 30f, 30f) },
            land,
            [
                .. Box(corner + new Vector3(0f, 0f, 14f), corner + new Vector3(24f, 2f, 14.6f)),
                .. Box(corner + new Vector3(8f, 0f, 4f), corner + new Vector3(12f, 3f, 8f)),
            ]
        );
    }

    static Vector3 On(float x, float z) => new(x, Math.Max(z - 18f, 0f) * 0.25f, z);

    static IEnumerable<Triangle> Box(Vector3 min, Vector3 max)
    {
        Vector3[] c =
        [
            .. Enumerable
                .Range(0, 8)
                .Select(i => new Vector3((i & 1) > 0 ? max.x : min.x, (i & 2) > 0 ? max.y : min.y, (i & 4) > 0 ? max.z : min.z)),
        ];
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
    float Walk()
    {
        float length = 0f;
        for (int i = 0; i < 3000; i++)
        {
            Vector3 before = unit.transform.position;
            Frame.Run(Step);
            length += (unit.transform.position - before).magnitude;
            Vector3 place = unit.transform.position - corner;
            Assert.False(place is { x: < 24f, z: > 14f and < 14.6f }, $"the unit walks through the wall at {place}");
            Assert.False(place is { x: > 8f and < 12f, z: > 4f and < 8f }, $"the unit walks through the hut at {place}");
            Assert.InRange(place.y - On(place.x, place.z).y, -0.05f, 0.05f);
            if (i > 1 && unit.transform.position.Equals(before))
                return length;
        }
        throw new InvalidOperationException("The unit never stops.");
    }

    [Fact]
    public void WaysLeadRoundWallsAndEndWhereTheyShould()
    {
        Vector3 goal = On(5f, 27f);
        Assert.True(unit.IsCanArrive(goal));
        Assert.True(unit.MoveToPosition(goal, 0f));
        // The path leads straight to the gap and back behind the wall.
        Assert.InRange(Walk(), 46f, 52f);
        AssertClose(goal, 0.05f);

        Assert.True(unit.MoveToPosition(On(20f, 27f), 2f));
        Walk();
        AssertClose(On(20f, 27f), 2.1f);
        unit.MoveToPositionTest(On(20f, 27f), 0f);
        Walk();
        AssertClose(On(20f, 27f), 0.05f);
        // The scene is replaced by a scene with the same navigation mesh.
        NavigationMesh.Use(SceneManager.activeScene, tiles);
        Assert.True(unit.IsCanArrive(goal));
        // The target is the current position.
        Assert.True(unit.MoveToPosition(unit.transform.position, 0f));
        Assert.InRange(Walk(), 0f, 0.1f);
    }

    [Theory]
    [InlineData(100f, 100f)]
    [InlineData(-200f, 50f)]
    public void UnitsWalkOnGroundThatIsFarFromTheOrigin(float x, float z)
    {
        corner = new(x, 0f, z);
        NavigationMesh.Use(SceneManager.activeScene, Bake(corner));
        unit.SetPosition(corner + new Vector3(3f, 0f, 3f));
        Assert.True(unit.MoveToPosition(corner + On(5f, 27f), 0f));
        Assert.InRange(Walk(), 46f, 52f);
        AssertClose(corner + On(5f, 27f), 0.05f);
    }

    [Fact]
    public void NobodyIsCarriedThroughAWallByALongFrame()
    {
        unit.SetSpeed(8f);
        unit.MoveToPosition(On(5f, 27f), 0f);
        for (int i = 0; i < 30; i++)
        {
            Vector3 before = unit.transform.position;
            Frame.Run(0.3);
            Assert.InRange((unit.transform.position - before).magnitude, 0f, 2.6f);
        }
        AssertClose(On(5f, 27f), 0.05f);
    }

    [Fact]
    public void WhoIsPushedOnTheWayFindsAnother()
    {
        unit.SetPosition(On(5f, 27f));
        unit.MoveToPosition(new(5f, 0f, 3f), 0f);
        while (unit.transform.position.z > 10f)
            Frame.Run(Step);
        unit.transform.position = On(5f, 20f);
        Frame.Run(Step);
        Assert.InRange(Walk(), 36f, 50f);
        AssertClose(new(5f, 0f, 3f), 0.05f);
    }

    [Fact]
    public void SlowMotionLeavesTheUnitOnItsWay()
    {
        unit.SetPosition(On(28f, 28f));
        unit.MoveToPosition(On(18f, 18f), 0f);
        for (int i = 0; i < 20; i++)
            Frame.Run(1e-4);
        AssertClose(On(28f, 28f), 0.02f);
    }

    [Fact]
    public void WhereNoGroundIsTheUnitGoesToTheEdge()
    {
        Assert.False(unit.MoveToPosition(new(-9f, 0f, 3f), 1f));
        Walk();
        AssertClose(new(0.35f, 0f, 3f), 0.3f);
        Assert.False(unit.IsCanArrive(new(90f, 0f, 3f)));
        Assert.Empty(unit.GetPath(new(90f, 0f, 3f)));
        // The target is inside the hut: the nearest ground is outside.
        Assert.True(unit.MoveToPosition(new(10f, 0f, 6f), 0f));
        Walk();
    }

    /// <summary>A unit may outlive its scene, or be moved to a position without a path to the target.</summary>
    [Theory]
    [InlineData(false, "[True]")]
    [InlineData(true, "[False]")]
    public void WhoCannotArriveAnyMoreSaysSo(bool losesGround, string said) =>
        Python.Run(() =>
        {
            MainThread.Claim();
            using PyObject script = VAzaviz.MakeModule(
                "walker",
                "calls = []\ndef stop(position, direction, arrived):\n    calls.append(arrived)"
            );
            unit.SetMoveCallback(null, null, script.Get("stop"));
            unit.MoveToPosition(On(20f, 3f), 0.2f);
            Frame.Run(Step);
            if (losesGround)
            {
                NavigationMesh.Use(SceneManager.activeScene, []);
                TakeProblem();
            }
            for (int i = 0; i < 600; i++)
                Frame.Run(Step);
            Assert.Equal(said, script.Get("calls").ToString());
        });

    [Fact]
    public void AStickMovesTheUnitAlongWallsUntilItStops()
    {
        Assert.True(unit.MoveToByDir(new(1f, 0f, 0f)));
        for (int i = 0; i < 300; i++)
            Frame.Run(Step);
        Assert.InRange(unit.transform.position.x, 0.2f, 29.8f);
        Assert.True((unit.transform.position - new Vector3(3f, 0f, 3f)).magnitude > 1f);
        unit.StopMove();
        Vector3 place = unit.transform.position;
        Frame.Run(Step);
        Assert.Equal(place, unit.transform.position);
    }

    void AssertClose(Vector3 expected, float reach) =>
        Assert.True(
            (unit.transform.position - expected).magnitude < reach,
            $"the unit is at {unit.transform.position}, not {expected}"
        );
}
