namespace NimbraRenderer;

// Which passes run: those whose results reach something that outlives the frame, and those that insist.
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

    /// <summary>Finds how long each texture and buffer is needed.</summary>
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
                // Without an attachment nobody says whether the old content goes into the new.
                if (pass.AttachmentOf(output) is null)
                    output.NoteRead(pass.Index);
                else
                    output.NoteUse(pass.Index);
            }
        }
    }
}
