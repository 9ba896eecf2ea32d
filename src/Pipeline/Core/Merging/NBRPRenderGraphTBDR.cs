/*
 * Runs the compiled frame of a camera group by group, using a native render pass with subpasses
 * wherever several passes were merged. Compile fills the containers after the base graph has
 * culled passes and found last uses, Excute plays them in order, and FrameEnd returns them to the
 * pool. For a merged group, all resources are created first, then the attachments are described,
 * then each pass records its commands inside its own subpass. The attachment order set in
 * BeginRenderPass must match NBRPSinglePassContainer.IndexOf, because the subpasses refer to
 * attachments by number only.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The render graph for GPUs with tile memory. Adjacent passes that allow it are merged into one native render pass with several
/// subpasses. A subpass can read the output of earlier subpasses at the same pixel through SubPass.glsl.
/// </summary>
public sealed class NBRPRenderGraphTBDR : NBRPRenderGraph
{
    readonly NBRPSinglePassMergeManager mergeManager;
    /// <summary>
    /// The three lists are scratch space, cleared and refilled for each group or subpass, so their
    /// content is valid only until the next one begins.
    /// </summary>
    readonly List<AttachmentDescription> attachments = [];
    readonly List<int> colors = [];
    readonly List<int> inputs = [];

    /// <summary>
    /// Assigned here because a field initializer cannot read the instance property Log.
    /// </summary>
    public NBRPRenderGraphTBDR() => mergeManager = new(Log);

    internal List<NBRPSinglePassContainer> Containers { get; } = [];

    protected override bool Compile()
    {
        if (!base.Compile())
            return false;
        mergeManager.Merge(RenderPasses, Containers);
        return true;
    }

    /// <summary>
    /// Culled is not tested here, unlike in the base method, so the containers decide alone which
    /// passes run.
    /// </summary>
    protected override void Excute(RenderContext context, CommandBuffer cmd)
    {
        foreach (NBRPSinglePassContainer container in Containers)
            if (container.Passes.Count == 1)
                ExcutePass(container.Passes[0], context, cmd);
            else
                ExcuteSinglePass(container, context, cmd);
    }

    protected override void FrameEnd()
    {
        // Runs before the base method, which returns to their pool the passes that the containers
        // still refer to.
        foreach (NBRPSinglePassContainer container in Containers)
            NBRPObjectPool<NBRPSinglePassContainer>.Return(container);
        Containers.Clear();
        base.FrameEnd();
    }

    void ExcuteSinglePass(NBRPSinglePassContainer container, RenderContext context, CommandBuffer cmd)
    {
        foreach (NBRPRenderPass pass in container.Passes)
            CreateResources(pass, container);
        // Taken once for the whole group, so a draw skipped in one subpass marks the persistent
        // outputs of all its passes as incomplete.
        long missingBefore = context.MissingDraws;
        BeginRenderPass(container, context);
        try
        {
            foreach (NBRPRenderPass pass in container.Passes)
            {
                BeginSubPass(pass, container, context, cmd);
                pass.Excute(context, cmd);
                Submit(context, cmd);
                context.EndSubPass();
            }
        }
        finally
        {
            // Also ends the native pass when a subpass throws; the exception then skips the loop
            // below and reaches Render, which clears the command buffer.
            context.EndRenderPass();
        }
        foreach (NBRPRenderPass pass in container.Passes)
        {
            MarkIncomplete(pass, context, missingBefore);
            ReleasePassResource(pass);
        }
    }

    static void CreateResources(NBRPRenderPass pass, NBRPSinglePassContainer container)
    {
        // Skips only colors that live entirely within the group. In a group of passes 3 to 5, a
        // non-persistent color first written by 3 is skipped if its last use is 5, but created if
        // it is 6. Depth is not in Colors and is therefore created.
        foreach (ResourceProxy output in pass.Outputs)
            if (!container.Colors.Contains(output) || !container.IsTransient(output))
                output.Create();
        foreach (ResourceProxy internalResource in pass.Internals)
            internalResource.Create();
    }

    void BeginRenderPass(NBRPSinglePassContainer container, RenderContext context)
    {
        attachments.Clear();
        foreach (ResourceProxy color in container.Colors)
            attachments.Add(DescribeAttachment(color, container));
        if (container.DepthProxy is { } depth)
            attachments.Add(DescribeAttachment(depth, container));
        var (width, height, samples) = container.Dimensions;
        // With three colors, depth is attachment 3; -1 means that the group has no depth.
        int depthIndex = container.DepthProxy is null ? -1 : container.Colors.Count;
        context.BeginRenderPass(width, height, samples, CollectionsMarshal.AsSpan(attachments), depthIndex);
    }

    /// <summary>Describes an attachment with the load action of its first pass and the store action of its last pass.</summary>
    AttachmentDescription DescribeAttachment(ResourceProxy handle, NBRPSinglePassContainer container)
    {
        RenderTextureDescription textureDescription = ((TextureResource)handle).Desc.GetDescriptor();
        AttachmentDescription description =
            textureDescription.graphicsFormat == GraphicsFormat.None
                ? new AttachmentDescription(RenderTextureFormat.Depth, textureDescription.depthBufferBits)
                : new AttachmentDescription(textureDescription.graphicsFormat);
        RenderTargetId target = Resources.GetIdentifier(handle);
        // Without a target there is nothing to load from or store to, so the format alone is
        // enough.
        if (target == RenderTargetId.None)
            return description;
        AttachmentActions? firstActions = null;
        AttachmentActions lastActions = default;
        foreach (NBRPRenderPass pass in container.Passes)
            if (pass.FindAttachment(handle) is { } attachment)
            {
                lastActions = attachment.Actions;
                firstActions ??= lastActions;
            }
        description.ConfigureTarget(target, firstActions?.Load == LoadAction.Load, lastActions.Store == StoreAction.Store);
        return description;
    }

    void BeginSubPass(NBRPRenderPass pass, NBRPSinglePassContainer container, RenderContext context, CommandBuffer cmd)
    {
        colors.Clear();
        inputs.Clear();
        foreach (ResourceAttachment color in pass.ColorBuffers)
            colors.Add(container.IndexOf(color.handle!));
        // Inputs that are attachments of the group are passed by index, since a transient one has
        // no texture to bind. With two colors and a depth texture, the second color gives 1, depth
        // gives 2, and any other texture gives -1 and is bound normally.
        foreach (PassInput input in pass.Inputs)
            if (container.IndexOf(input.Handle) is >= 0 and var index)
                inputs.Add(index);
            else
                BindInput(input, cmd);
        context.BeginSubPass(CollectionsMarshal.AsSpan(colors), CollectionsMarshal.AsSpan(inputs));
        RenderTargetManager.FinishBinding(pass, context, cmd);
    }
}
