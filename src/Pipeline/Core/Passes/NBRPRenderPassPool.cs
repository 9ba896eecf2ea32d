namespace NimbraRenderer;

/// <summary>Passes that wait for the next frame. All cameras share them.</summary>
public static class NBRPRenderPassPool<TData>
    where TData : struct
{
    static readonly Stack<NBRPRenderPass<TData>> objects = new();

    /// <summary>A pass without functions whose data has its default value.</summary>
    public static NBRPRenderPass<TData> Borrow()
    {
        if (!objects.TryPop(out NBRPRenderPass<TData>? pass))
            return new();
        pass.m_passData = default;
        return pass;
    }

    /// <summary>To be called once for each borrowed pass.</summary>
    public static void Return(NBRPRenderPass<TData> pass)
    {
        pass.Reset();
        objects.Push(pass);
    }
}
