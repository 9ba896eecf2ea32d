using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Declares the inputs and outputs of a pass and stores their handles in the pass data.</summary>
public delegate void SetUpFunc<TData>(PassSetUpContext ctx, ref TData data)
    where TData : struct;

/// <summary>Records the commands of a pass. The data contains the values that the set-up function stored.</summary>
public delegate void RenderFunc<TData>(PassRenderContext ctx, ref TData data)
    where TData : struct;

/// <summary>A render pass with its data and the two functions of the feature that added it.</summary>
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
        PassRenderContext passContext = NBRPObjectPool<PassRenderContext>.Borrow();
        (passContext.context, passContext.cmd, passContext.pass) = (context, cmd, this);
        render?.Invoke(passContext, ref m_passData);
        NBRPObjectPool<PassRenderContext>.Return(passContext);
    }

    public override void ReturnToPool() => NBRPRenderPassPool<TData>.Return(this);

    public override void Reset()
    {
        base.Reset();
        (setUp, render) = (null, null);
    }
}
