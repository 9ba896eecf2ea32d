/*
 * Measures the physics queries in two stages that share one random generator. Run first builds a
 * bumpy grid as a mesh collider, times the build of its tree and casts random rays at it. It then
 * disables the ground, scatters capsules and trigger areas over the same square, and gets the cost
 * of a fixed update as the difference between two kinds of frames from MoveAndRun.
 */
using Engine;
using Physics = Engine.Physics;

namespace Benchmarks.Colliding;

/// <summary>Measures ray casts against a terrain of 40,000 triangles, and 1,000 objects that move through triggers.</summary>
sealed class RaysAndAreas : Benchmark
{
    /// <summary>
    /// Cells along one edge of the ground. Two triangles per cell give 141 * 141 * 2 = 39,762
    /// triangles.
    /// </summary>
    const int Side = 141;
    const int Rays = 1000;

    public override void Run()
    {
        MainThread.Claim();
        // The fixed seed repeats the same ground, rays and positions in each run. An added or
        // removed draw shifts the values that follow it.
        var random = new System.Random(1);
        var corners = new Vector3[(Side + 1) * (Side + 1)];
        for (int i = 0; i < corners.Length; i++)
            corners[i] = new(i % (Side + 1), random.NextSingle() * 2f, i / (Side + 1));
        var triangles = new List<int>();
        // The loop bound leaves out the last row of corners and the condition the last column,
        // where i + 1 would already lie in the next row. Corner 0 gives the triangles (0, 142, 1)
        // and (1, 142, 143).
        for (int i = 0; i < Side * (Side + 1); i++)
            if (i % (Side + 1) < Side)
                triangles.AddRange([i, i + Side + 1, i + 1, i + 1, i + Side + 1, i + Side + 2]);
        MeshCollider ground = new SceneObject("ground").AddComponent<MeshCollider>();
        var mesh = new Mesh() { vertices = corners, triangles = [.. triangles] };

        var down = new Ray(new(70f, 10f, 70f), Vector3.down);
        var (sorting, _) = Measure(
            () =>
            {
                // Assigns the mesh again in each call and then casts one ray, so that work left
                // until the first query is counted too.
                ground.sharedMesh = mesh;
                Physics.Raycast(down, out _);
            },
            rounds: 9
        );
        Report($"build time of the tree for {triangles.Count / 3:N0} triangles", sorting / 1e6, "ms", goal: 24);

        var rays = new Ray[Rays];
        foreach (ref Ray ray in rays.AsSpan())
        {
            // Starts at a height of 30, above the highest possible corner at 2, and aims at a
            // point at height 0 within the same square.
            Vector3 from = Place(random, 30f);
            ray = new(from, Place(random, 0f) - from);
        }
        int hits = 0;
        var (casting, bytes) = Measure(() =>
        {
            foreach (Ray ray in rays)
                hits += Physics.Raycast(ray, out _) ? 1 : 0;
        });
        Report("time of a ray cast", casting / Rays / 1e3, "µs", goal: 1);
        Report("    managed memory", bytes / Rays, "bytes per ray cast", goal: 0);
        // The hits add up over the calls of the action, so the 18 has to match how often Measure
        // calls it with its default arguments.
        Report("    rays that hit", hits * 100.0 / (Rays * 18), "%");

        ground.enabled = false;
        var movers = new Transform[1000];
        foreach (ref Transform mover in movers.AsSpan())
        {
            mover = new SceneObject("mover").transform;
            mover.position = Place(random, 0f);
            mover.sceneObject.AddComponent<CapsuleCollider>();
        }
        int told = 0;
        for (int i = 0; i < 50; i++)
        {
            CapsuleCollider area = new SceneObject("area").AddComponent<CapsuleCollider>();
            area.transform.position = Place(random, 0f);
            (area.isTrigger, area.radius, area.height) = (true, 4f, 10f);
            area.Entered += _ => told++;
        }
        // Measure frames without and with a fixed update. The difference is the time for the triggers.
        var (moving, _) = Measure(() => MoveAndRun(movers, Time.fixedDeltaTime * 0.001), callsPerRound: 10);
        var (step, _) = Measure(() => MoveAndRun(movers, Time.fixedDeltaTime), callsPerRound: 10);
        Report("fixed update time of 1,000 moving objects and 50 triggers", (step - moving) / 1e6, "ms", goal: 0.2);
        Report("    Entered events", told, "");
        Frame.End();
    }

    static void MoveAndRun(Transform[] movers, double seconds)
    {
        // Both kinds of frames move the objects equally, so this cost cancels out in the
        // difference.
        foreach (Transform mover in movers)
            mover.position += new Vector3(0.05f, 0f, 0f);
        Frame.Run(seconds);
    }

    static Vector3 Place(System.Random random, float height) =>
        new(random.NextSingle() * Side, height, random.NextSingle() * Side);
}
