using Engine.Events;

namespace Engine.Rendering;

/// <summary>
/// The base class for render pipelines, which render the cameras of a frame. The <see cref="PipelineAssetBase"/> creates the
/// pipeline. It is disposed when another asset is set or its warm-up runs have ended. Other code can subscribe to the events to
/// take part in the rendering.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public abstract class PipelineBase : IDisposable
{
    public static event Action<RenderContext, List<Camera>>? BeginContextRendering;
    public static event Action<RenderContext, List<Camera>>? EndContextRendering;
    public static event Action<RenderContext, Camera>? BeginCameraRendering;
    public static event Action<RenderContext, Camera>? EndCameraRendering;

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

    protected static void BeginContext(RenderContext context, List<Camera> cameras) =>
        Listeners.Call(BeginContextRendering, context, cameras);

    protected static void EndContext(RenderContext context, List<Camera> cameras) =>
        Listeners.Call(EndContextRendering, context, cameras);

    protected static void BeginCamera(RenderContext context, Camera camera)
    {
        Listeners.Call(BeginCameraRendering, context, camera);
        camera.BeginRendering();
    }

    protected static void EndCamera(RenderContext context, Camera camera)
    {
        camera.EndRendering();
        Listeners.Call(EndCameraRendering, context, camera);
    }
}
