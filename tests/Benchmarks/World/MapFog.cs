/*
 * Fills a square fog map with one value, registers a region of cells in it and times the updates.
 * InitFogData comes first, then InitFogDynamicData hands over the region that the later calls
 * refer to as 1. The first reveal is timed alone with a stopwatch, because Measure repeats its
 * action and would hide the cost of the first call.
 */
using Engine;
using Engine.Platform;
using Engine.Rendering;
using VoskEngine;

namespace Benchmarks.World;

/// <summary>
/// Measures the fog of war of a map with 512 x 512 cells, for a moving unit and for a region that is revealed.
/// </summary>
sealed class MapFog : Benchmark
{
    const int SideLength = 512;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("Fog", 256, 256, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        var fog = new FogTextureData();
        var cells = new byte[SideLength * SideLength];
        Array.Fill(cells, (byte)63);
        fog.InitFogData(63, 0f, 0f, 1024f, 1024f, SideLength, SideLength, 0.6f, cells, new byte[cells.Length]);
        // A fifth of the map.
        int[] region =
        [
            .. Enumerable
                .Range(0, cells.Length)
                .Where(cell => cell % SideLength is > 100 and < 330 && cell / SideLength is > 100 and < 330),
        ];
        // Four leading integers and one per cell, at 4 bytes each. The region spans 229 x 229 =
        // 52,441 cells, which makes 209,780 bytes.
        var data = new byte[(4 + region.Length) * 4];
        int[] header = [0, 1, 1, region.Length, .. region];
        // BlockCopy counts in bytes, so the length of data covers the whole integer array.
        Buffer.BlockCopy(header, 0, data, 0, data.Length);
        fog.InitFogDynamicData(data, data.Length);

        // Shifts x by one unit per update, from 200 to 799 and then back to 200.
        int step = 0;
        var (updateTime, bytes) = Measure(() => fog.UpdatePosition(200f + step++ % 600, 500f, 30f), callsPerRound: 100);
        Report("update time for a moving unit", updateTime / 1e6, "ms", goal: 0.2);
        Report("    managed memory", bytes, "bytes per update", goal: 0);
        // The first call changes the most cells.
        var stopwatch = System.Diagnostics.Stopwatch.StartNew();
        fog.StartOpenRegionFog(1);
        Report("time to reveal a region, first call, before the code is optimized", stopwatch.Elapsed.TotalMilliseconds, "ms");
        Report(
            "time to reveal a region",
            Measure(() => fog.OpenRegionFog(1), callsPerRound: 20).Nanoseconds / 1e6,
            "ms",
            goal: 2
        );
        Report(
            "time to start the gradual reveal of a region",
            Measure(() => fog.StartOpenRegionFog(1), callsPerRound: 20).Nanoseconds / 1e6,
            "ms",
            goal: 2
        );
    }
}
