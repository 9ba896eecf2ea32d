using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Drawing methods for render functions. The vertex shaders of full-screen materials must multiply the position by
// _ViewProjectionMatrix, like all others.
public abstract partial class NBRPRenderPass
{
    /// <summary>Returns an empty parameter set from the pool. The draw that uses the set returns it to the pool.</summary>
    public Params GetParam() => NBRPObjectPool<Params>.Borrow();

    /// <summary>Returns the texture to which "PrePassOut" refers in this pass. Other handles are returned unchanged.</summary>
    public ResourceProxy ReplaceProxy(ResourceProxy handle) =>
        handle == ResourceProxy.PrePassOutProxy && ReplacedProxy is not null ? ReplacedProxy : handle;

    public RenderTargetId GetGraphicIdentier(ResourceProxy handle) => ResM.GetIdentifier(ReplaceProxy(handle));

    public ComputeBuffer? GetGraphicBuffer(ResourceProxy handle) => ResM.GetComputeBuffer(handle);

    /// <summary>Draws a material over the entire output. The material reads the input as "_SourceTex".</summary>
    /// <param name="needLoadRT">Whether the previous content of the output is kept and drawn over.</param>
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

    /// <summary>
    /// Draws a material over the entire output. Unlike
    /// <see cref="DoFullScreenBlit(PassRenderContext, Material, int, ResourceProxy, Params, bool)"/>, this method uses no mesh:
    /// the shader calculates the three vertices from their indices, and the view and projection matrices do not change.
    /// </summary>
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
        BindOutput(ctx, output, needLoadRT);
        ctx.cmd.DrawProcedural(Matrix4x4.identity, material, passNum, MeshTopology.Triangles, 3);
        ctx.Execute();
        NBRPObjectPool<Params>.Return(param);
    }

    static void DrawFullScreen(PassRenderContext ctx, Material material, int passNum, ResourceProxy output, bool needLoadRT)
    {
        BindOutput(ctx, output, needLoadRT);
        NBRPDrawUtils.DrawFullScreen(ctx, material, passNum);
    }

    static void BindOutput(PassRenderContext ctx, ResourceProxy output, bool needLoadRT)
    {
        LoadAction load = needLoadRT ? LoadAction.Load : LoadAction.DontCare;
        ctx.graph.RenderTargetManager.TrySetRenderTargetManual(
            ctx,
            output,
            new(load, StoreAction.Store, LoadAction.DontCare, StoreAction.DontCare)
        );
    }
}
