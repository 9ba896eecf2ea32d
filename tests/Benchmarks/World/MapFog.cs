using Engine;
using Engine.Platform;
using Engine.Rendering;
using VoskEngine;

namespace Benchmarks.World;

/// <summary>The fog of a map of 512 x 512 cells: somebody walks through it, and a region of it is opened.</summary>
sealed class MapFog : Benchmark
{
    const int Side = 512;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("Fog", 256, 256, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        var fog = new FogTextureData();
        var cells = new byte[Side * Side];
        Array.Fill(cells, (byte)63);
        fog.InitFogData(63, 0f, 0f, 1024f, 1024f, Side, Side, 0.6f, cells, new byte[cells.Length]);
        // A fifth of the map.
        int[] region =
        [
            .. Enumerable.Range(0, cells.Length).Where(cell => cell % Side is > 100 and < 330 && cell / Side is > 100 and < 330),
        ];
        var data = new byte[(4 + region.Length) * 4];
        int[] numbers = [0, 1, 1, region.Length, .. region];
        Buffer.BlockCopy(numbers, 0, data, 0, data.Length);
        fog.InitFogDynamicData(data, data.Length);

        int step = 0;
        var (moving, bytes) = Measure(() => fog.UpdatePosition(200f + step++ % 600, 500f, 30f), callsPerRound: 100);
        Report("one unit moves", moving / 1e6, "ms", goal: 0.2);
        Report("    managed memory", bytes, "bytes", goal: 0);
        // The first opening changes most.
        var first = System.Diagnostics.Stopwatch.StartNew();
        fog.StartOpenRegionFog(1);
        Report("a region opens for the first time, code not yet compiled for good", first.Elapsed.TotalMilliseconds, "ms");
        Report("a region opens", Measure(() => fog.OpenRegionFog(1), callsPerRound: 20).Nanoseconds / 1e6, "ms", goal: 2);
        Report(
            "a region begins to open",
            Measure(() => fog.StartOpenRegionFog(1), callsPerRound: 20).Nanoseconds / 1e6,
            "ms",
            goal: 2
        );
    }
}
