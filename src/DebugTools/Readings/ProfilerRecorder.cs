using Engine;
using Engine.Rendering;

namespace VoskEngine;

enum ProfilerCategory
{
    Render,
    Memory,
    Internal,
}

enum ProfilerUnit
{
    Count,
    Bytes,
    TimeNanoseconds,
}

/// <summary>A performance counter of the engine.</summary>
sealed record StatInfo(ProfilerCategory Cat, string Name, ProfilerUnit Unit, Func<long> Read)
{
    static readonly SlowReading<long> resident = new(() => ProcessMemory.Resident);

    /// <summary>All performance counters.</summary>
    public static readonly StatInfo[] All =
    [
        new(ProfilerCategory.Render, "SetPass Calls Count", ProfilerUnit.Count, () => FrameStatistics.setPassCalls),
        new(ProfilerCategory.Render, "Draw Calls Count", ProfilerUnit.Count, () => FrameStatistics.drawCalls),
        new(ProfilerCategory.Render, "Triangles Count", ProfilerUnit.Count, () => FrameStatistics.triangles),
        new(ProfilerCategory.Memory, "System Used Memory", ProfilerUnit.Bytes, () => resident.Value),
        new(ProfilerCategory.Memory, "Total Reserved Memory", ProfilerUnit.Bytes, () => GC.GetGCMemoryInfo().TotalCommittedBytes),
        new(ProfilerCategory.Memory, "Total Used Memory", ProfilerUnit.Bytes, () => GC.GetTotalMemory(false)),
        new(ProfilerCategory.Internal, "Main Thread", ProfilerUnit.TimeNanoseconds, () => FrameTimes.MainThread),
        new(ProfilerCategory.Internal, "Render Thread", ProfilerUnit.TimeNanoseconds, () => FrameTimes.Drawing),
    ];
}

/// <summary>Records the last values of a performance counter, one for each frame.</summary>
[ScriptApi]
public sealed class ProfilerRecorder
{
    readonly StatInfo? figure;
    readonly long[] samples;
    int taken;

    internal ProfilerRecorder(string name, int capacity = 1) =>
        (figure, samples) = (Array.Find(StatInfo.All, figure => figure.Name == name), new long[capacity]);

    public int Capacity => samples.Length;

    /// <summary>Gets whether the counter exists and has a value.</summary>
    public bool Valid => figure is not null && taken > 0;

    /// <summary>Gets the last value, or 0 if there is none.</summary>
    public long LastValue => taken == 0 ? 0 : samples[(taken - 1) % samples.Length];

    /// <summary>Gets the sum of the recorded values.</summary>
    public long Sum => samples.Sum();

    internal void Sample()
    {
        if (figure is not null)
            samples[taken++ % samples.Length] = figure.Read();
    }
}
