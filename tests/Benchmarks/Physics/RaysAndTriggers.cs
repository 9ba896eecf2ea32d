/*
 * Times ray casts and trigger checks one after the other in a single scene. The first half of Run
 * creates a terrain grid with random heights, measures how long its collider takes to accept the
 * mesh and answer a ray, and then casts a fixed set of rays. The second half switches the terrain
 * off and lets capsules drift through trigger capsules, where MoveAndRun advances the objects and
 * the frame together.
 */
using Engine;
using Physics = Engine.Physics;

namespace Benchmarks.Colliding;

/// <summary>Measures ray casts against a terrain of 40,000 triangles, and 1,000 objects that move through triggers.</summary>
sealed class RaysAndTriggers : Benchmark
{
    const int SideLength = 141;
    const int Rays = 1000;

    public override void Run()
    {
        MainThread.Claim();
        var random = new System.Random(1);
        // A grid of 141 cells needs 142 vertices along each edge, 20,164 in all. The index runs
        // along x first, so vertex 143 lies at x = 1 and z = 1.
        var vertices = new Vector3[(SideLength + 1) * (SideLength + 1)];
        for (int i = 0; i < vertices.Length; i++)
            vertices[i] = new(i % (SideLength + 1), random.NextSingle() * 2f, i / (SideLength + 1));
        var triangles = new List<int>();
        // Visits the vertices that can be the lower corner of a cell. Vertex 141 ends the first
        // row and is skipped, because its cell would wrap around to the next row.
        for (int i = 0; i < SideLength * (SideLength + 1); i++)
            if (i % (SideLength + 1) < SideLength)
                triangles.AddRange([i, i + SideLength + 1, i + 1, i + 1, i + SideLength + 1, i + SideLength + 2]);
        MeshCollider terrain = new SceneObject("ground").AddComponent<MeshCollider>();
        var mesh = new Mesh() { vertices = vertices, triangles = [.. triangles] };

        var down = new Ray(new(70f, 10f, 70f), Vector3.down);
        var (buildTime, _) = Measure(
            () =>
            {
                // The ray after the assignment forces the tree to be ready within the measured
                // time, even if it is built only on demand.
                terrain.sharedMesh = mesh;
                Physics.Raycast(down, out _);
            },
            rounds: 9
        );
        Report($"build time of the tree for {triangles.Count / 3:N0} triangles", buildTime / 1e6, "ms", goal: 24);

        var rays = new Ray[Rays];
        foreach (ref Ray ray in rays.AsSpan())
        {
            Vector3 from = RandomPosition(random, 30f);
            // The direction is the difference of two points and is not normalized here. The target
            // lies at height 0, at or below the surface, so the rays point down through the
            // terrain.
            ray = new(from, RandomPosition(random, 0f) - from);
        }
        int hits = 0;
        var (rayTime, bytes) = Measure(() =>
        {
            foreach (Ray ray in rays)
                hits += Physics.Raycast(ray, out _) ? 1 : 0;
        });
        // The measured time is in nanoseconds for all 1,000 rays, so it is divided by the number
        // of rays and by 1,000 to get microseconds for one.
        Report("time of a ray cast", rayTime / Rays / 1e3, "µs", goal: 1);
        Report("    managed memory", bytes / Rays, "bytes per ray cast", goal: 0);
        Report("    rays that hit", hits * 100.0 / (Rays * 18), "%");

        // Keeps the terrain out of the trigger measurement, since the capsules are placed at
        // height 0 and would overlap it.
        terrain.enabled = false;
        var movers = new Transform[1000];
        foreach (ref Transform mover in movers.AsSpan())
        {
            mover = new SceneObject("mover").transform;
            mover.position = RandomPosition(random, 0f);
            mover.sceneObject.AddComponent<CapsuleCollider>();
        }
        int enteredEvents = 0;
        for (int i = 0; i < 50; i++)
        {
            CapsuleCollider trigger = new SceneObject("area").AddComponent<CapsuleCollider>();
            trigger.transform.position = RandomPosition(random, 0f);
            (trigger.isTrigger, trigger.radius, trigger.height) = (true, 4f, 10f);
            trigger.Entered += _ => enteredEvents++;
        }
        // Measure frames without and with a fixed update. The difference is the time for the triggers.
        var (frameTime, _) = Measure(() => MoveAndRun(movers, Time.fixedDeltaTime * 0.001), callsPerRound: 10);
        // A full step per frame leads to a fixed update per frame, while the thousandth above
        // needs about 1,000 frames to add up to one.
        var (fixedFrameTime, _) = Measure(() => MoveAndRun(movers, Time.fixedDeltaTime), callsPerRound: 10);
        Report("fixed update time of 1,000 moving objects and 50 triggers", (fixedFrameTime - frameTime) / 1e6, "ms", goal: 0.2);
        Report("    Entered events", enteredEvents, "");
        Frame.End();
    }

    static void MoveAndRun(Transform[] movers, double seconds)
    {
        foreach (Transform mover in movers)
            mover.position += new Vector3(0.05f, 0f, 0f);
        Frame.Run(seconds);
    }

    /// <summary>
    /// Draws x before z, both from 0 up to but not including SideLength, so positions stay over the
    /// terrain.
    /// </summary>
    static Vector3 RandomPosition(System.Random random, float height) =>
        new(random.NextSingle() * SideLength, height, random.NextSingle() * SideLength);
}
