namespace NimbraRenderer;

/// <summary>Groups successive passes of a frame that can run as one native render pass on GPUs with tile memory.</summary>
sealed class NBRPSinglePassMergeManager(FrameLog log)
{
    public void Merge(List<NBRPRenderPass> passes, List<NBRPSinglePassContainer> containers)
    {
        NBRPSinglePassContainer? current = null;
        foreach (NBRPRenderPass pass in passes)
        {
            if (pass.Culled)
                continue;
            bool canMerge = IsMergeable(pass);
            if (current is null || !canMerge || !CanPassMerge(current, pass))
                containers.Add(current = NBRPObjectPool<NBRPSinglePassContainer>.Borrow());
            current.Add(pass);
            if (!canMerge)
                current = null;
        }
    }

    // Synchronization with the compute queue is only possible between native render passes. The size of imported textures is
    // unknown here.
    static bool IsMergeable(NBRPRenderPass pass) =>
        pass is { CanMerge: true, AsyncCompute: false, AwaitedPass: null, NeedsFence: false, ColorBuffers.Count: > 0 }
        && pass.ColorBuffers.TrueForAll(static color => color.handle is TextureResource { IsImported: false });

    bool CanPassMerge(NBRPSinglePassContainer container, NBRPRenderPass pass)
    {
        foreach (ResourceAttachment color in pass.ColorBuffers)
            if (NBRPSinglePassContainer.GetDimensions(color.handle!) != container.Dimensions)
            {
                log.Info($"Pass {pass.PassName} Can Not Merge, For Color Desc Not Match!");
                return false;
            }
        if (pass.DepthBuffer is not { } depth || depth.handle == container.DepthProxy)
            return true;
        log.Info($"Pass {pass.PassName} Can Not Merge, For Depth Not Match!");
        return false;
    }
}
