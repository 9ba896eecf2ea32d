namespace Engine.Rendering;

/// <summary>Renders the cameras of a frame. Made by its asset; disposed when the asset or the settings change.</summary>
public abstract class PipelineBase : IDisposable
{
    public bool Disposed { get; private set; }

    public virtual void Render(RenderContext context, List<Camera> cameras) => Render(context, cameras.ToArray());

    public abstract void Render(RenderContext context, Camera[] cameras);

    public void Dispose()
    {
        if (Disposed)
            return;
        Disposed = true;
        Dispose(true);
    }

    protected virtual void Dispose(bool disposing) { }
}
