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
    static readonly CachedValue<long> residentMemory = new(() => ProcessMemory.Resident);

    /// <summary>All performance counters.</summary>
    public static readonly StatInfo[] All =
    [
        new(ProfilerCategory.Render, "SetPass Calls Count", ProfilerUnit.Count, () => FrameStatistics.setPassCalls),
        new(ProfilerCategory.Render, "Draw Calls Count", ProfilerUnit.Count, () => FrameStatistics.drawCalls),
        new(ProfilerCategory.Render, "Triangles Count", ProfilerUnit.Count, () => FrameStatistics.triangles),
        new(ProfilerCategory.Memory, "System Used Memory", ProfilerUnit.Bytes, () => residentMemory.Value),
        new(ProfilerCategory.Memory, "Total Reserved Memory", ProfilerUnit.Bytes, () => GC.GetGCMemoryInfo().TotalCommittedBytes),
        new(ProfilerCategory.Memory, "Total Used Memory", ProfilerUnit.Bytes, () => GC.GetTotalMemory(false)),
        new(ProfilerCategory.Internal, "Main Thread", ProfilerUnit.TimeNanoseconds, () => FrameTimes.MainThreadTime),
        new(ProfilerCategory.Internal, "Render Thread", ProfilerUnit.TimeNanoseconds, () => FrameTimes.RenderingTime),
    ];
}

/// <summary>Records the last values of a performance counter, one for each frame.</summary>
[ScriptApi]
public sealed class ProfilerRecorder
{
    readonly StatInfo? counter;
    readonly long[] samples;
    int sampleCount;

    internal ProfilerRecorder(string name, int capacity = 1) =>
        (counter, samples) = (Array.Find(StatInfo.All, info => info.Name == name), new long[capacity]);

    public int Capacity => samples.Length;

    /// <summary>Gets whether the counter exists and has a value.</summary>
    public bool Valid => counter is not null && sampleCount > 0;

    /// <summary>Gets the last value, or 0 if there is none.</summary>
    public long LastValue => sampleCount == 0 ? 0 : samples[(sampleCount - 1) % samples.Length];

    /// <summary>Gets the sum of the recorded values.</summary>
    public long Sum => samples.Sum();

    internal void Sample()
    {
        if (counter is not null)
            samples[sampleCount++ % samples.Length] = counter.Read();
    }
}
