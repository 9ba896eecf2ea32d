namespace Engine.Rendering;

// Named samples, which graphics debuggers show and recorders time, and fences.
public sealed partial class CommandBuffer
{
    static long lastFence;

    public void BeginSample(Sampler sampler) => list.Add(new Begin(list.Keep(sampler)));

    public void BeginSample(string name) => BeginSample(Sampler.Of(name));

    public void EndSample(Sampler sampler) => list.Add(new End(list.Keep(sampler)));

    public void EndSample(string name) => EndSample(Sampler.Of(name));

    public GraphicsFence CreateFence() => new(++lastFence);

    /// <summary>Does nothing, because all commands run in one queue. See <see cref="GraphicsFence"/>.</summary>
    public void WaitOnFence(GraphicsFence fence) => _ = fence;

    readonly record struct Begin(int Sampler) : ICommand<Begin>
    {
        public static void Run(in Begin c, CommandList list, ReadOnlySpan<byte> _) =>
            GpuTimers.Begin(list.Get<Sampler>(c.Sampler));
    }

    readonly record struct End(int Sampler) : ICommand<End>
    {
        public static void Run(in End c, CommandList list, ReadOnlySpan<byte> _) => GpuTimers.End(list.Get<Sampler>(c.Sampler));
    }
}
