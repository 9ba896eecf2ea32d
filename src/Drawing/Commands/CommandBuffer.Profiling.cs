/*
 * Records markers that begin and end a GPU timing when the commands run, and hands out numbered
 * fences; the overloads that take a name get their sampler from Sampler.GetShared, so both ends of
 * a sample must use the same name.
 */
namespace Engine.Rendering;

// Named samples, which graphics debuggers show and recorders time, and fences.
public sealed partial class CommandBuffer
{
    /// <summary>
    /// Static, so all command buffers draw from one increasing sequence; the first fence gets
    /// number 1.
    /// </summary>
    static long lastFenceNumber;

    public void BeginSample(Sampler sampler) => commands.Add(new SampleStart(commands.AddObject(sampler)));

    public void BeginSample(string name) => BeginSample(Sampler.GetShared(name));

    public void EndSample(Sampler sampler) => commands.Add(new SampleEnd(commands.AddObject(sampler)));

    public void EndSample(string name) => EndSample(Sampler.GetShared(name));

    /// <summary>
    /// Adds no command; the number is taken at the time of the call.
    /// </summary>
    public GraphicsFence CreateFence() => new(++lastFenceNumber);

    /// <summary>Does nothing, because all commands run in one queue. See <see cref="GraphicsFence"/>.</summary>
    public void WaitOnFence(GraphicsFence fence) => _ = fence;

    readonly record struct SampleStart(int Sampler) : ICommand<SampleStart>
    {
        public static void Run(in SampleStart c, CommandList list, ReadOnlySpan<byte> _) =>
            GpuTimers.Begin(list.Get<Sampler>(c.Sampler));
    }

    readonly record struct SampleEnd(int Sampler) : ICommand<SampleEnd>
    {
        public static void Run(in SampleEnd c, CommandList list, ReadOnlySpan<byte> _) =>
            GpuTimers.End(list.Get<Sampler>(c.Sampler));
    }
}
