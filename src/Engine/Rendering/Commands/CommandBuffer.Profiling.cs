namespace Engine.Rendering;

// Names for stretches of work, seen by graphics debuggers and timed by recorders; and fences.
public sealed partial class CommandBuffer
{
    public void BeginSample(Sampler sampler) => throw new NotImplementedException();

    public void BeginSample(string name) => throw new NotImplementedException();

    public void EndSample(Sampler sampler) => throw new NotImplementedException();

    public void EndSample(string name) => throw new NotImplementedException();

    public GraphicsFence CreateFence() => throw new NotImplementedException();

    public void WaitOnFence(GraphicsFence fence) => throw new NotImplementedException();
}
