/*
 * Measures an empty frame first, then lets MeasureMovement create 5,000 units of a component type,
 * start each one through a callback and time the frames. The empty frame's time is subtracted, so
 * the reports show what the units add. Each case finishes with Frame.End before the next creates
 * its units.
 */
using Engine;
using VoskEngine;

namespace Benchmarks.Game;

/// <summary>Measures 5,000 moving units of each type. No script handles their events.</summary>
sealed class UnitMovement : Benchmark
{
    const int Units = 5000;

    public override void Run()
    {
        MainThread.Claim();
        var (emptyFrameTime, _) = Measure(static () => Frame.Run(0.001), 20);
        // The units never arrive, because each section of the path takes an hour.
        MeasureMovement<CombatMovementComponent>(
            emptyFrameTime,
            "in combat",
            static (unit, _) =>
            {
                unit.dataDeltaTime = 3_600_000;
                unit.AddMovementInfo([1, 2, 1000, 0, 0]);
            }
        );
        MeasureMovement<SandboxMovementComponent>(
            emptyFrameTime,
            "on the map",
            static (unit, _) =>
            {
                unit.dataDeltaTime = 3_600_000;
                unit.AddMovementInfo([1, 0, 1000, 0, 0, 1, 0, 0]);
            }
        );
        // The mesh is assigned before the units of the last case are told where to go.
        NavigationMeshes.AssignMesh(SceneManager.activeScene, ContentFolder.ReadBytes("Assets/Package/navigation/Sample.bytes"));
        MeasureMovement<SandboxMoveComponent>(
            emptyFrameTime,
            "with paths through the village",
            static (unit, i) =>
            {
                unit.SetSpeed(0.5f);
                // Units start in rows of 70 and head for the mirrored place: unit 0 goes from (0,
                // 5, -30) to (70, 5, 40), and unit 71 from (1, 5, -29) to (69, 5, 39).
                unit.SetPosition(new(i % 70, 5f, i / 70 - 30f));
                unit.MoveToPosition(new(70f - i % 70, 5f, 40f - i / 70), 0f);
            }
        );
    }

    static void MeasureMovement<T>(double emptyFrameTime, string description, Action<T, int> startMovement)
        where T : Component
    {
        for (int i = 0; i < Units; i++)
            startMovement(new SceneObject("Unit").AddComponent<T>(), i);
        var (frameTime, allocatedBytes) = Measure(static () => Frame.Run(0.001), 20);
        // The difference is for all units together, in nanoseconds before the division. The
        // allocated bytes below are reported without such a subtraction.
        Report($"frame time of {Units:N0} units {description}", (frameTime - emptyFrameTime) / 1e6, "ms", 1);
        Report("    managed memory", allocatedBytes, "bytes per frame", 0);
        Frame.End();
    }
}
