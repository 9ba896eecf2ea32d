using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Determines the load and store actions of the whole frame before any pass runs.
public sealed partial class NBRPRenderTargetManager
{
    /// <summary>Sets the load and store actions for the attachments of all passes that are not culled.</summary>
    internal void AnalyzePasses(List<NBRPRenderPass> passes)
    {
        foreach (NBRPRenderPass pass in passes)
        {
            if (pass.Culled)
                continue;
            foreach (ResourceAttachment color in pass.ColorBuffers)
                ChooseLoadAction(pass, color, ClearFlags.Color, color.handle == graph.ColorBuffer ? BackgroundColor : null);
            if (pass.DepthBuffer is { } depth)
                ChooseLoadAction(pass, depth, ClearFlags.Depth, null);
        }
        // Must run after the load actions of all passes are known.
        foreach (NBRPRenderPass pass in passes)
        {
            if (pass.Culled)
                continue;
            foreach (ResourceAttachment color in pass.ColorBuffers)
                ChooseStoreAction(pass, color);
            if (pass.DepthBuffer is { } depth)
                ChooseStoreAction(pass, depth);
        }
    }

    /// <summary>Gets the background color of the camera, or null if the camera does not clear to a solid color.</summary>
    Color? BackgroundColor =>
        graph.FrameData.addtionalCameraData is { backgroundType: BackgroundType.SolidColor } camera
            ? camera.backgroundColor.linear
            : null;

    /// <param name="buffer">The part of the texture that the attachment uses: color or depth.</param>
    /// <param name="background">The clear color for the first use in the frame, unless the pass specifies a color.</param>
    static void ChooseLoadAction(NBRPRenderPass pass, ResourceAttachment attachment, ClearFlags buffer, Color? background)
    {
        ResourceProxy handle = attachment.handle!;
        bool isFirst = !handle.WasAttached;
        handle.WasAttached = true;

        ClearFlags clear = attachment.loadAction == LoadStoreActionType.LoadLoad ? ClearFlags.None : attachment.clearFlag;
        Color color = attachment.clearColor;
        if (isFirst && attachment.firstAutoClear && attachment.loadAction == LoadStoreActionType.LoadAuto)
        {
            if ((clear & buffer) == 0)
                color = background ?? color;
            clear |= buffer;
        }
        bool loadsContent = attachment.loadAction switch
        {
            LoadStoreActionType.LoadLoad => true,
            LoadStoreActionType.LoadAuto => (clear & buffer) == 0,
            _ => false,
        };
        if (loadsContent)
            handle.MarkRead(pass.Index);
        handle.CanBeMemoryLess = (isFirst || handle.CanBeMemoryLess) && !loadsContent;
        attachment.Actions = new(loadsContent ? LoadAction.Load : LoadAction.DontCare, StoreAction.DontCare, clear, color);
    }

    static void ChooseStoreAction(NBRPRenderPass pass, ResourceAttachment attachment)
    {
        ResourceProxy handle = attachment.handle!;
        bool isNeeded = handle.IsPersistent || handle.LastRead > pass.Index;
        if (!isNeeded && attachment.storeAction != LoadStoreActionType.StoreStore)
            return;
        handle.CanBeMemoryLess = false;
        attachment.Actions = attachment.Actions with { Store = StoreAction.Store };
    }
}
