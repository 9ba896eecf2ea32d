using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Measures samples on the CPU and the GPU while command buffers run. The GPU results are read when they are available, without
/// waiting.
/// </summary>
static class GpuTimers
{
    struct Running
    {
        public Sampler Sampler;
        public long Started;
        public uint Query;
    }

    static readonly Stack<Running> running = new();
    static readonly Queue<(Recorder Recorder, uint Begin, uint End)> asked = new();
    static readonly Stack<uint> free = new();

    public static List<Recorder> Recorders { get; } = [];

    public static void Begin(Sampler sampler)
    {
        Group(sampler);
        Recorder recorder = sampler.GetRecorder();
        running.Push(
            new()
            {
                Sampler = sampler,
                Started = recorder.enabled ? Stopwatch.GetTimestamp() : 0,
                Query = recorder.enabled && sampler.WithDeviceTime ? Stamp() : 0,
            }
        );
    }

    /// <summary>Ends a sample and all samples that were started within it and not ended.</summary>
    public static void End(Sampler sampler)
    {
        bool begun = false;
        foreach (Running sample in running)
            begun |= sample.Sampler == sampler;
        if (!begun)
            return;
        while (running.TryPop(out Running sample))
        {
            EndGroup();
            Recorder recorder = sample.Sampler.GetRecorder();
            if (sample.Started != 0)
                recorder.Add((long)Stopwatch.GetElapsedTime(sample.Started).TotalNanoseconds);
            if (sample.Query != 0)
                asked.Enqueue((recorder, sample.Query, Stamp()));
            if (sample.Sampler == sampler)
                return;
        }
    }

    public static void EndFrame()
    {
        // End the samples that are still open because of an exception.
        while (running.TryPop(out Running open))
        {
            EndGroup();
            if (open.Query != 0)
                free.Push(open.Query);
        }
        while (asked.TryPeek(out var sample))
        {
            Device.Gl.GetQueryObject(sample.End, QueryObjectParameterName.ResultAvailable, out int ready);
            if (ready == 0)
                break;
            Device.Gl.GetQueryObject(sample.Begin, QueryObjectParameterName.Result, out long begin);
            Device.Gl.GetQueryObject(sample.End, QueryObjectParameterName.Result, out long end);
            sample.Recorder.AddDevice(end - begin);
            free.Push(sample.Begin);
            free.Push(sample.End);
            asked.Dequeue();
        }
        foreach (Recorder recorder in Recorders)
            recorder.EndFrame();
    }

    static uint Stamp()
    {
        if (!free.TryPop(out uint query))
            Device.Gl.CreateQueries((QueryTarget)GLEnum.Timestamp, 1, out query);
        Device.Gl.QueryCounter(query, QueryCounterTarget.Timestamp);
        return query;
    }

    [Conditional("DEBUG")]
    static void Group(Sampler sampler) =>
        Device.Gl.PushDebugGroup(DebugSource.DebugSourceApplication, 0, (uint)sampler.Utf8.Length - 1, sampler.Utf8);

    [Conditional("DEBUG")]
    static void EndGroup() => Device.Gl.PopDebugGroup();
}
