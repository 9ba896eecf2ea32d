using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Declares what a pass reads and writes, and keeps the handles in its data.</summary>
public delegate void SetUpFunc<TData>(PassSetUpContext ctx, ref TData data)
    where TData : struct;

/// <summary>Records the work of a pass, with the data that its set-up function has left.</summary>
public delegate void RenderFunc<TData>(PassRenderContext ctx, ref TData data)
    where TData : struct;

/// <summary>A pass with data of its own and the two functions of the feature that added it.</summary>
public sealed class NBRPRenderPass<TData> : NBRPRenderPass
    where TData : struct
{
    public TData m_passData;

    SetUpFunc<TData>? setUp;
    RenderFunc<TData>? render;

    public SetUpFunc<TData>? setUpFunc
    {
        set => setUp = value;
    }

    public RenderFunc<TData>? renderFunc
    {
        set => render = value;
    }

    public override void SetUp(NBRPRenderGraph graph)
    {
        PassSetUpContext context = NBRPObjectPool<PassSetUpContext>.Borrow();
        (context.graph, context.pass) = (graph, this);
        setUp?.Invoke(context, ref m_passData);
        NBRPObjectPool<PassSetUpContext>.Return(context);
    }

    public override void Excute(RenderContext context, CommandBuffer cmd)
    {
        PassRenderContext pass = NBRPObjectPool<PassRenderContext>.Borrow();
        (pass.context, pass.cmd, pass.pass) = (context, cmd, this);
        render?.Invoke(pass, ref m_passData);
        NBRPObjectPool<PassRenderContext>.Return(pass);
    }

    public override void ReturnToPool() => NBRPRenderPassPool<TData>.Return(this);

    public override void Reset()
    {
        base.Reset();
        (setUp, render) = (null, null);
    }
}
