namespace NimbraRenderer;

/// <summary>Gives a new pass its two functions. Dispose it when they are set.</summary>
public sealed class NBRPRenderPassBuilder : ObjectAlloc, IDisposable
{
    NBRPRenderPass? pass;

    public NBRPRenderGraph? Graph => pass?.Graph;

    internal void Init(NBRPRenderPass pass) => this.pass = pass;

    /// <summary>
    /// Keep the function in a field of the feature or make it static: a method or a closure that is turned into a function
    /// for each frame costs memory each time.
    /// </summary>
    public void SetSetUpFunc<TData>(SetUpFunc<TData>? function)
        where TData : struct => Pass<TData>().setUpFunc = function;

    /// <inheritdoc cref="SetSetUpFunc"/>
    public void SetRenderFunc<TData>(RenderFunc<TData>? function)
        where TData : struct => Pass<TData>().renderFunc = function;

    public void Dispose()
    {
        if (pass is null)
            return;
        pass = null;
        NBRPObjectPool<NBRPRenderPassBuilder>.Return(this);
    }

    public void Reset() { }

    NBRPRenderPass<TData> Pass<TData>()
        where TData : struct =>
        (NBRPRenderPass<TData>)(pass ?? throw new InvalidOperationException("the builder of this pass has been disposed"));
}
