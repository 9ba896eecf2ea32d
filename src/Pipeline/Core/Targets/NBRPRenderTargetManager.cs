using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Decides for every attachment whether it is cleared, loaded and stored, and binds them for their passes. What is bound
/// already and only goes on is left alone.
/// </summary>
public sealed partial class NBRPRenderTargetManager(NBRPRenderGraph graph)
{
    // One for each number of colours, refilled for every binding.
    readonly TargetBinding[] bindings = new TargetBinding[TargetBinding.MaxColors + 1];

    // What was bound last, and the state of the device's targets right after that: either the attachments of a pass or one
    // texture by hand.
    NBRPRenderPass? boundPass;
    ResourceProxy? boundOutput;
    long boundVersion;

    internal void FrameBegin() => (boundPass, boundOutput) = (null, null);

    /// <summary>Binds the attachments of a pass. One without colours binds what it draws to by itself.</summary>
    internal void SetRenderTarget(NBRPRenderPass pass, RenderContext context, CommandBuffer cmd)
    {
        if (pass.ColorBuffers.Count == 0)
            return;
        if (boundVersion == context.TargetVersion && context.DrawsToWholeTarget && Continues(pass, boundPass))
            return;
        Bind(pass, cmd);
        GoOnWith(pass, context, cmd);
    }

    /// <summary>The attachments of the pass are bound: clears what is to be cleared.</summary>
    internal void GoOnWith(NBRPRenderPass pass, RenderContext context, CommandBuffer cmd)
    {
        Clear(pass, cmd);
        context.Execute(cmd);
        cmd.Clear();
        boundPass = pass;
        boundOutput = pass.ColorBuffers.Count == 1 ? pass.ColorBuffers[0].handle : null;
        boundVersion = context.TargetVersion;
    }

    /// <summary>
    /// Binds one texture, with its own depth, for a pass that draws to several in turn. One that is bound already stays as it
    /// is and is not cleared either.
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
            WithoutClear(actions.colorLoad),
            actions.colorStore,
            WithoutClear(actions.depthLoad),
            actions.depthStore
        );
        ClearFlags what =
            (actions.colorLoad == LoadAction.Clear ? ClearFlags.Color : 0)
            | (actions.depthLoad == LoadAction.Clear ? ClearFlags.Depth | ClearFlags.Stencil : 0);
        if (what != 0)
            ctx.cmd.ClearTargets(what, clear.clearColor, clear.clearDepth, clear.clearStencil);
        ctx.Execute();
        (boundPass, boundOutput, boundVersion) = (null, output, ctx.context.TargetVersion);
    }

    /// <summary>Binds one texture to be drawn over.</summary>
    public void TrySetRenderTargetForBlit(PassRenderContext ctx, ResourceProxy output, bool needLoadRT)
    {
        LoadAction load = needLoadRT ? LoadAction.Load : LoadAction.DontCare;
        TrySetRenderTargetManual(ctx, output, new(load, StoreAction.Store, load, StoreAction.Store));
    }

    /// <summary>The pass goes on drawing to what the last one has drawn to.</summary>
    static bool Continues(NBRPRenderPass pass, NBRPRenderPass? last)
    {
        if (
            last is null
            || pass.ColorBuffers.Count != last.ColorBuffers.Count
            || pass.DepthBuffer?.handle != last.DepthBuffer?.handle
        )
            return false;
        for (int i = 0; i < pass.ColorBuffers.Count; i++)
            if (pass.ColorBuffers[i].handle != last.ColorBuffers[i].handle || !pass.ColorBuffers[i].Actions.Continues)
                return false;
        return pass.DepthBuffer is null || pass.DepthBuffer.Actions.Continues;
    }

    void Bind(NBRPRenderPass pass, CommandBuffer cmd)
    {
        int count = pass.ColorBuffers.Count;
        if (count > TargetBinding.MaxColors)
            throw new InvalidOperationException(
                $"{pass.PassName} has {count} colour attachments; {TargetBinding.MaxColors} is the most"
            );
        if (count == 1 && pass.DepthBuffer is null)
        {
            // The texture's own depth goes with its colour. That of the camera's picture is nobody's.
            var (color, actions) = (pass.ColorBuffers[0], pass.ColorBuffers[0].Actions);
            bool hasFreeDepth = IsBackBuffer(color);
            cmd.SetRenderTarget(
                Identifier(color),
                actions.Load,
                actions.Store,
                hasFreeDepth ? LoadAction.DontCare : actions.Load,
                hasFreeDepth ? StoreAction.DontCare : actions.Store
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
            binding.Colors[i] = Identifier(color);
            (binding.ColorLoads[i], binding.ColorStores[i]) = (color.Actions.Load, color.Actions.Store);
        }
        binding.Depth = pass.DepthBuffer is { } depth ? Identifier(depth) : RenderTargetId.None;
        (binding.DepthLoad, binding.DepthStore) = pass.DepthBuffer is { Actions: var of } ? (of.Load, of.Store) : default;
        cmd.SetRenderTarget(binding);
    }

    static void Clear(NBRPRenderPass pass, CommandBuffer cmd)
    {
        for (int i = 0; i < pass.ColorBuffers.Count; i++)
            if ((pass.ColorBuffers[i].Actions.Clear & ClearFlags.Color) != 0)
                cmd.ClearColor(i, pass.ColorBuffers[i].Actions.Color);
        if (pass.DepthBuffer is { } depth)
        {
            // The stencil means nothing without the depth that it was made with.
            ClearFlags what = depth.Actions.Clear & (ClearFlags.Depth | ClearFlags.Stencil);
            if ((what & ClearFlags.Depth) != 0)
                what |= ClearFlags.Stencil;
            if (what != 0)
                cmd.ClearTargets(what, default, depth.clearDepth, depth.clearStencil);
        }
        else if (pass.ColorBuffers.Count == 1 && IsBackBuffer(pass.ColorBuffers[0]))
            cmd.ClearTargets(depth: true, color: false, default, ResourceAttachment.DefaultClearDepth);
    }

    static bool IsBackBuffer(ResourceAttachment attachment) => attachment.handle!.Name == RTNameConst.BackBuffer;

    static LoadAction WithoutClear(LoadAction load) => load == LoadAction.Load ? LoadAction.Load : LoadAction.DontCare;

    RenderTargetId Identifier(ResourceAttachment attachment) => graph.Resources.GetIdentifier(attachment.handle!);
}
