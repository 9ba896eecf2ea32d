namespace NimbraRenderer;

// Culling: a pass only runs if a resource that outlives the frame depends on its output, or if it sets AvoidCull.
public partial class NBRPRenderGraph
{
    readonly Queue<NBRPRenderPass> neededPasses = new();

    void CullRenderPass()
    {
        bool usesStoredBackground = TryReuseStoredBackground();
        neededPasses.Clear();
        Resources.AddOutputWriters(neededPasses);
        foreach (NBRPRenderPass pass in RenderPasses)
            if (pass.AvoidCull)
                neededPasses.Enqueue(pass);
        while (neededPasses.TryDequeue(out NBRPRenderPass? pass))
        {
            pass.Used = !usesStoredBackground || pass.StaticBackgroundMode_use;
            foreach (PassInput input in pass.Inputs)
                NBRPRenderResourceManager.AddWriters(neededPasses, input.Handle);
        }
    }

    /// <summary>Determines the last pass that uses each texture and buffer.</summary>
    void FindLastUses()
    {
        foreach (NBRPRenderPass pass in RenderPasses)
        {
            if (pass.Culled)
                continue;
            foreach (PassInput input in pass.Inputs)
                input.Handle.MarkRead(pass.Index);
            foreach (ResourceProxy output in pass.Outputs)
            {
                // Without an attachment, the graph cannot know whether the pass keeps the previous content, so count the output
                // as read.
                if (pass.FindAttachment(output) is null)
                    output.MarkRead(pass.Index);
                else
                    output.MarkUsed(pass.Index);
            }
        }
    }
}
