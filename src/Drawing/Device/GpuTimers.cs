/*
 * Begin pushes a sample on a stack, and End pops it, adds the CPU time to its recorder and queues
 * a pair of GPU timestamp queries. EndFrame reads the pairs whose results have arrived and returns
 * their queries for reuse, so a GPU time can reach its recorder in a later frame than the CPU
 * time. Recorders end their frame last, after these GPU times were added.
 */
using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Measures samples on the CPU and the GPU while command buffers run. The GPU results are read when they are available, without
/// waiting.
/// </summary>
static class GpuTimers
{
    /// <summary>
    /// StartTime and Query are 0 if they are not measured. Whether the recorder is enabled is only
    /// checked in Begin, so End completes a sample even if the recorder was disabled meanwhile.
    /// </summary>
    struct OpenSample
    {
        public Sampler Sampler;
        public long StartTime;
        public uint Query;
    }

    static readonly Stack<OpenSample> openSamples = new();
    static readonly Queue<(Recorder Recorder, uint Begin, uint End)> pendingQueries = new();
    static readonly Stack<uint> freeQueries = new();

    public static List<Recorder> Recorders { get; } = [];

    public static void Begin(Sampler sampler)
    {
        PushGroup(sampler);
        Recorder recorder = sampler.GetRecorder();
        openSamples.Push(
            new()
            {
                Sampler = sampler,
                StartTime = recorder.enabled ? Stopwatch.GetTimestamp() : 0,
                Query = recorder.enabled && sampler.MeasuresGpuTime ? RecordTimestamp() : 0,
            }
        );
    }

    /// <summary>Ends a sample and all samples that were started within it and not ended.</summary>
    public static void End(Sampler sampler)
    {
        // Without this check, ending a sampler that is not open would pop every open sample.
        bool isOpen = false;
        foreach (OpenSample sample in openSamples)
            isOpen |= sample.Sampler == sampler;
        if (!isOpen)
            return;
        // With A, B and C open, ending A pops C, B and then A. If a sampler is open twice, only
        // the innermost of the two ends.
        while (openSamples.TryPop(out OpenSample sample))
        {
            PopGroup();
            Recorder recorder = sample.Sampler.GetRecorder();
            if (sample.StartTime != 0)
                recorder.Add((long)Stopwatch.GetElapsedTime(sample.StartTime).TotalNanoseconds);
            if (sample.Query != 0)
                pendingQueries.Enqueue((recorder, sample.Query, RecordTimestamp()));
            if (sample.Sampler == sampler)
                return;
        }
    }

    public static void EndFrame()
    {
        // End the samples that are still open because of an exception.
        while (openSamples.TryPop(out OpenSample openSample))
        {
            PopGroup();
            // This query has no matching end, so its result is not needed.
            if (openSample.Query != 0)
                freeQueries.Push(openSample.Query);
        }
        // Pairs are queued in the order of their end queries, so the first unavailable one stops
        // the loop. The begin query was issued before its end query, so checking the end is
        // enough.
        while (pendingQueries.TryPeek(out var sample))
        {
            Device.Gl.GetQueryObject(sample.End, QueryObjectParameterName.ResultAvailable, out int isAvailable);
            if (isAvailable == 0)
                break;
            Device.Gl.GetQueryObject(sample.Begin, QueryObjectParameterName.Result, out long begin);
            Device.Gl.GetQueryObject(sample.End, QueryObjectParameterName.Result, out long end);
            sample.Recorder.AddGpuTime(end - begin);
            freeQueries.Push(sample.Begin);
            freeQueries.Push(sample.End);
            pendingQueries.Dequeue();
        }
        foreach (Recorder recorder in Recorders)
            recorder.EndFrame();
    }

    static uint RecordTimestamp()
    {
        // Queries return to the stack only when their results are no longer needed, so reuse loses
        // nothing.
        if (!freeQueries.TryPop(out uint query))
            Device.Gl.CreateQueries((QueryTarget)GLEnum.Timestamp, 1, out query);
        Device.Gl.QueryCounter(query, QueryCounterTarget.Timestamp);
        return query;
    }

    /// <summary>
    /// Without DEBUG, calls are omitted. Each pushed sample has one group, so every pop from the
    /// stack must also call PopGroup.
    /// </summary>
    [Conditional("DEBUG")]
    static void PushGroup(Sampler sampler) =>
        Device.Gl.PushDebugGroup(DebugSource.DebugSourceApplication, 0, (uint)sampler.Utf8Name.Length - 1, sampler.Utf8Name);

    [Conditional("DEBUG")]
    static void PopGroup() => Device.Gl.PopDebugGroup();
}
