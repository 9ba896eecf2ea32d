using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Determines the load, store and clear actions of all attachments, and binds the attachments before their passes run.
/// Attachments that are already bound are not bound again if their content is kept.
/// </summary>
public sealed partial class NBRPRenderTargetManager(NBRPRenderGraph graph)
{
    // The reusable bindings, indexed by the number of color attachments.
    readonly TargetBinding[] bindings = new TargetBinding[TargetBinding.MaxColors + 1];

    // The last binding, which is either the attachments of a pass or a single texture, and the context's target version right
    // after it.
    NBRPRenderPass? boundPass;
    ResourceProxy? boundOutput;
    long boundVersion;

    internal void FrameBegin() => (boundPass, boundOutput) = (null, null);

    /// <summary>
    /// Binds the attachments of a pass. Does nothing if the pass has no color attachments, because it then binds its render
    /// targets itself.
    /// </summary>
    internal void SetRenderTarget(NBRPRenderPass pass, RenderContext context, CommandBuffer cmd)
    {
        if (pass.ColorBuffers.Count == 0)
            return;
        if (boundVersion == context.TargetVersion && context.CoversFullTarget && CanKeepBinding(pass, boundPass))
            return;
        Bind(pass, cmd);
        FinishBinding(pass, context, cmd);
    }

    /// <summary>Executes the clear actions of a pass whose attachments have just been bound, and stores the binding.</summary>
    internal void FinishBinding(NBRPRenderPass pass, RenderContext context, CommandBuffer cmd)
    {
        ClearAttachments(pass, cmd);
        context.Execute(cmd);
        cmd.Clear();
        boundPass = pass;
        boundOutput = pass.ColorBuffers.Count == 1 ? pass.ColorBuffers[0].handle : null;
        boundVersion = context.TargetVersion;
    }

    /// <summary>
    /// Binds one texture and its own depth buffer, for passes that draw to several textures in succession. If the texture is
    /// already bound, it is neither bound again nor cleared.
    /// </summary>
    public void TrySetRenderTargetManual(PassRenderContext ctx, ResourceProxy output, LoadStoreParam actions) =>
        TrySetRenderTargetManual(ctx, output, actions, default);

    /// <inheritdoc cref="TrySetRenderTargetManual(PassRenderContext, ResourceProxy, LoadStoreParam)"/>
    public void TrySetRenderTargetManual(PassRenderContext ctx, ResourceProxy output, LoadStoreParam actions, ClearParam clear)
    {
        output = ctx.pass.ReplaceProxy(output);
        ctx.Execute();
        if (output == boundOutput && boundVersion == ctx.context.TargetVersion)
            return;
        ctx.cmd.SetRenderTarget(
            graph.Resources.GetIdentifier(output),
            ReplaceClear(actions.colorLoad),
            actions.colorStore,
            ReplaceClear(actions.depthLoad),
            actions.depthStore
        );
        ClearFlags clearFlags =
            (actions.colorLoad == LoadAction.Clear ? ClearFlags.Color : 0)
            | (actions.depthLoad == LoadAction.Clear ? ClearFlags.Depth | ClearFlags.Stencil : 0);
        if (clearFlags != 0)
            ctx.cmd.ClearTargets(clearFlags, clear.clearColor, clear.clearDepth, clear.clearStencil);
        ctx.Execute();
        (boundPass, boundOutput, boundVersion) = (null, output, ctx.context.TargetVersion);
    }

    /// <summary>Binds one texture as the target of a full-screen draw.</summary>
    public void TrySetRenderTargetForBlit(PassRenderContext ctx, ResourceProxy output, bool needLoadRT)
    {
        LoadAction load = needLoadRT ? LoadAction.Load : LoadAction.DontCare;
        TrySetRenderTargetManual(ctx, output, new(load, StoreAction.Store, load, StoreAction.Store));
    }

    /// <summary>Returns whether a pass uses the same attachments as the previous pass and keeps their content.</summary>
    static bool CanKeepBinding(NBRPRenderPass pass, NBRPRenderPass? previousPass)
    {
        if (
            previousPass is null
            || pass.ColorBuffers.Count != previousPass.ColorBuffers.Count
            || pass.DepthBuffer?.handle != previousPass.DepthBuffer?.handle
        )
            return false;
        for (int i = 0; i < pass.ColorBuffers.Count; i++)
            if (pass.ColorBuffers[i].handle != previousPass.ColorBuffers[i].handle || !pass.ColorBuffers[i].Actions.KeepsContent)
                return false;
        return pass.DepthBuffer is null || pass.DepthBuffer.Actions.KeepsContent;
    }

    void Bind(NBRPRenderPass pass, CommandBuffer cmd)
    {
        int count = pass.ColorBuffers.Count;
        if (count > TargetBinding.MaxColors)
            throw new InvalidOperationException(
                $"{pass.PassName} has {count} color attachments. The maximum is {TargetBinding.MaxColors}."
            );
        if (count == 1 && pass.DepthBuffer is null)
        {
            // A texture's own depth buffer gets the same actions as its color. The depth buffer of the back buffer is not used by
            // other passes.
            var (color, actions) = (pass.ColorBuffers[0], pass.ColorBuffers[0].Actions);
            bool isDepthUnused = IsBackBuffer(color);
            cmd.SetRenderTarget(
                GetIdentifier(color),
                actions.Load,
                actions.Store,
                isDepthUnused ? LoadAction.DontCare : actions.Load,
                isDepthUnused ? StoreAction.DontCare : actions.Store
            );
            return;
        }
        ref TargetBinding binding = ref bindings[count];
        binding.Colors ??= new RenderTargetId[count];
        binding.ColorLoads ??= new LoadAction[count];
        binding.ColorStores ??= new StoreAction[count];
        for (int i = 0; i < count; i++)
        {
            ResourceAttachment color = pass.ColorBuffers[i];
            binding.Colors[i] = GetIdentifier(color);
            (binding.ColorLoads[i], binding.ColorStores[i]) = (color.Actions.Load, color.Actions.Store);
        }
        binding.Depth = pass.DepthBuffer is { } depth ? GetIdentifier(depth) : RenderTargetId.None;
        (binding.DepthLoad, binding.DepthStore) = pass.DepthBuffer is { Actions: var depthActions }
            ? (depthActions.Load, depthActions.Store)
            : default;
        cmd.SetRenderTarget(binding);
    }

    static void ClearAttachments(NBRPRenderPass pass, CommandBuffer cmd)
    {
        for (int i = 0; i < pass.ColorBuffers.Count; i++)
            if ((pass.ColorBuffers[i].Actions.Clear & ClearFlags.Color) != 0)
                cmd.ClearColor(i, pass.ColorBuffers[i].Actions.Color);
        if (pass.DepthBuffer is { } depth)
        {
            // Stencil values are only valid together with their depth values, so clear both.
            ClearFlags clearFlags = depth.Actions.Clear & (ClearFlags.Depth | ClearFlags.Stencil);
            if ((clearFlags & ClearFlags.Depth) != 0)
                clearFlags |= ClearFlags.Stencil;
            if (clearFlags != 0)
                cmd.ClearTargets(clearFlags, default, depth.clearDepth, depth.clearStencil);
        }
        else if (pass.ColorBuffers.Count == 1 && IsBackBuffer(pass.ColorBuffers[0]))
            cmd.ClearTargets(depth: true, color: false, default, ResourceAttachment.DefaultClearDepth);
    }

    static bool IsBackBuffer(ResourceAttachment attachment) => attachment.handle!.Name == RTNameConst.BackBuffer;

    static LoadAction ReplaceClear(LoadAction load) => load == LoadAction.Load ? LoadAction.Load : LoadAction.DontCare;

    RenderTargetId GetIdentifier(ResourceAttachment attachment) => graph.Resources.GetIdentifier(attachment.handle!);
}
