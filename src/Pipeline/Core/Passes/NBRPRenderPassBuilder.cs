namespace NimbraRenderer;

/// <summary>Sets the two functions of a new pass. Dispose the builder after that.</summary>
public sealed class NBRPRenderPassBuilder : ObjectAlloc, IDisposable
{
    NBRPRenderPass? pass;

    public NBRPRenderGraph? Graph => pass?.Graph;

    internal void Init(NBRPRenderPass pass) => this.pass = pass;

    /// <summary>
    /// Sets the set-up function. Use a static method or a delegate that is stored in a field of the feature, because a new
    /// delegate in each frame causes garbage collections.
    /// </summary>
    public void SetSetUpFunc<TData>(SetUpFunc<TData>? function)
        where TData : struct => GetPass<TData>().setUpFunc = function;

    /// <inheritdoc cref="SetSetUpFunc"/>
    public void SetRenderFunc<TData>(RenderFunc<TData>? function)
        where TData : struct => GetPass<TData>().renderFunc = function;

    public void Dispose()
    {
        if (pass is null)
            return;
        pass = null;
        NBRPObjectPool<NBRPRenderPassBuilder>.Return(this);
    }

    public void Reset() { }

    NBRPRenderPass<TData> GetPass<TData>()
        where TData : struct =>
        (NBRPRenderPass<TData>)(
            pass ?? throw new InvalidOperationException("The pass cannot be changed: its builder was disposed.")
        );
}
