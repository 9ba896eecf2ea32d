using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Determines the load and store actions of the whole frame before any pass runs.
public sealed partial class NBRPRenderTargetManager
{
    /// <summary>Sets the load and store actions for the attachments of all passes that are not culled.</summary>
    internal void Analysis(List<NBRPRenderPass> passes)
    {
        foreach (NBRPRenderPass pass in passes)
        {
            if (pass.Culled)
                continue;
            foreach (ResourceAttachment color in pass.ColorBuffers)
                DecideLoad(pass, color, ClearFlags.Color, color.handle == graph.ColorBuffer ? Background : null);
            if (pass.DepthBuffer is { } depth)
                DecideLoad(pass, depth, ClearFlags.Depth, null);
        }
        // Must run after the load actions of all passes are known.
        foreach (NBRPRenderPass pass in passes)
        {
            if (pass.Culled)
                continue;
            foreach (ResourceAttachment color in pass.ColorBuffers)
                DecideStore(pass, color);
            if (pass.DepthBuffer is { } depth)
                DecideStore(pass, depth);
        }
    }

    /// <summary>Gets the background color of the camera, or null if the camera does not clear to a solid color.</summary>
    Color? Background =>
        graph.FrameData.addtionalCameraData is { backgroundType: BackgroundType.SolidColor } camera
            ? camera.backgroundColor.linear
            : null;

    /// <param name="part">The part of the texture that the attachment uses: color or depth.</param>
    /// <param name="background">The clear color for the first use in the frame, unless the pass specifies a color.</param>
    static void DecideLoad(NBRPRenderPass pass, ResourceAttachment attachment, ClearFlags part, Color? background)
    {
        ResourceProxy handle = attachment.handle!;
        bool isFirst = !handle.IsBegun;
        handle.IsBegun = true;

        ClearFlags clear = attachment.loadAction == LoadStoreActionType.LoadLoad ? ClearFlags.None : attachment.clearFlag;
        Color color = attachment.clearColor;
        if (isFirst && attachment.firstAutoClear && attachment.loadAction == LoadStoreActionType.LoadAuto)
        {
            if ((clear & part) == 0)
                color = background ?? color;
            clear |= part;
        }
        bool load = attachment.loadAction switch
        {
            LoadStoreActionType.LoadLoad => true,
            LoadStoreActionType.LoadAuto => (clear & part) == 0,
            _ => false,
        };
        if (load)
            handle.NoteRead(pass.Index);
        handle.CanBeMemoryLess = (isFirst || handle.CanBeMemoryLess) && !load;
        attachment.Actions = new(load ? LoadAction.Load : LoadAction.DontCare, StoreAction.DontCare, clear, color);
    }

    static void DecideStore(NBRPRenderPass pass, ResourceAttachment attachment)
    {
        ResourceProxy handle = attachment.handle!;
        bool isNeeded = handle.IsPersistent || handle.LastRead > pass.Index;
        if (!isNeeded && attachment.storeAction != LoadStoreActionType.StoreStore)
            return;
        handle.CanBeMemoryLess = false;
        attachment.Actions = attachment.Actions with { Store = StoreAction.Store };
    }
}
