using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// What render functions draw with. The vertex shader of a full-screen material multiplies its position by
// _ViewProjectionMatrix, as any other does.
public abstract partial class NBRPRenderPass
{
    /// <summary>An empty set; the draw that takes it gives it back.</summary>
    public Params GetParam() => NBRPObjectPool<Params>.Borrow();

    /// <summary>The handle that "PrePassOut" stands for in this pass, or the given one if it is another.</summary>
    public ResourceProxy ReplaceProxy(ResourceProxy handle) =>
        handle == ResourceProxy.PrePassOutProxy && ReplacedProxy is not null ? ReplacedProxy : handle;

    public RenderTargetId GetGraphicIdentier(ResourceProxy handle) => ResM.GetIdentifier(ReplaceProxy(handle));

    public ComputeBuffer? GetGraphicBuffer(ResourceProxy handle) => ResM.GetComputeBuffer(handle);

    /// <summary>Draws the material over the whole output, with the input as "_SourceTex".</summary>
    /// <param name="needLoadRT">Keep what the output holds and draw over it.</param>
    public void DoFullScreenBlit(
        PassRenderContext ctx,
        Material material,
        int passNum,
        ResourceProxy output,
        ResourceProxy input,
        bool needLoadRT = false
    )
    {
        ctx.SetGlobalTexture(input, InputIDConst.SourceTexture);
        DrawFullScreen(ctx, material, passNum, output, needLoadRT);
    }

    public void DoFullScreenBlit(
        PassRenderContext ctx,
        Material material,
        int passNum,
        ResourceProxy output,
        Params param,
        bool needLoadRT = false
    )
    {
        param.Handle(ctx);
        DrawFullScreen(ctx, material, passNum, output, needLoadRT);
        NBRPObjectPool<Params>.Return(param);
    }

    /// <summary>As <see cref="DoFullScreenBlit(PassRenderContext, Material, int, ResourceProxy, Params, bool)"/>, but the shader
    /// makes the three vertices from their numbers, and the matrices stay as they are.</summary>
    public void DoFullScreenDrawProcedural(
        PassRenderContext ctx,
        Material material,
        int passNum,
        ResourceProxy output,
        Params param,
        bool needLoadRT = false
    )
    {
        param.Handle(ctx);
        Bind(ctx, output, needLoadRT);
        ctx.cmd.DrawProcedural(Matrix4x4.identity, material, passNum, MeshTopology.Triangles, 3);
        ctx.Execute();
        NBRPObjectPool<Params>.Return(param);
    }

    static void DrawFullScreen(PassRenderContext ctx, Material material, int passNum, ResourceProxy output, bool needLoadRT)
    {
        Bind(ctx, output, needLoadRT);
        NBRPDrawUtils.DrawFullScreen(ctx, material, passNum);
    }

    static void Bind(PassRenderContext ctx, ResourceProxy output, bool needLoadRT)
    {
        LoadAction load = needLoadRT ? LoadAction.Load : LoadAction.DontCare;
        ctx.graph.RenderTargetManager.TrySetRenderTargetManual(
            ctx,
            output,
            new(load, StoreAction.Store, LoadAction.DontCare, StoreAction.DontCare)
        );
    }
}
