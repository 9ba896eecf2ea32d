namespace NimbraRenderer;

// Culling: a pass only runs if a resource that outlives the frame depends on its output, or if it sets AvoidCull.
public partial class NBRPRenderGraph
{
    readonly Queue<NBRPRenderPass> needed = new();

    void CullRenderPass()
    {
        bool overStoredBackground = GoOnWithStoredBackground();
        needed.Clear();
        Resources.FindPurpose(needed);
        foreach (NBRPRenderPass pass in RenderPasses)
            if (pass.AvoidCull)
                needed.Enqueue(pass);
        while (needed.TryDequeue(out NBRPRenderPass? pass))
        {
            pass.Used = !overStoredBackground || pass.StaticBackgroundMode_use;
            foreach (PassInput input in pass.Inputs)
                NBRPRenderResourceManager.NeedWriters(needed, input.Handle);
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
                input.Handle.NoteRead(pass.Index);
            foreach (ResourceProxy output in pass.Outputs)
            {
                // Without an attachment, the graph cannot know whether the pass keeps the previous content, so count the output
                // as read.
                if (pass.AttachmentOf(output) is null)
                    output.NoteRead(pass.Index);
                else
                    output.NoteUse(pass.Index);
            }
        }
    }
}
