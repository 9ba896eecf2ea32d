namespace NimbraRenderer;

/// <summary>A pool of render passes, which all cameras share.</summary>
public static class NBRPRenderPassPool<TData>
    where TData : struct
{
    static readonly Stack<NBRPRenderPass<TData>> objects = new();

    /// <summary>Returns a pass without functions and with default data.</summary>
    public static NBRPRenderPass<TData> Borrow()
    {
        if (!objects.TryPop(out NBRPRenderPass<TData>? pass))
            return new();
        pass.m_passData = default;
        return pass;
    }

    /// <summary>Returns a pass to the pool. Call this once per borrowed pass.</summary>
    public static void Return(NBRPRenderPass<TData> pass)
    {
        pass.Reset();
        objects.Push(pass);
    }
}
