namespace NimbraRenderer;

// Passes that compute beside the drawing: who waits for whom.
public partial class NBRPRenderGraph
{
    /// <summary>
    /// Lets each pass wait for the latest pass on the other queue that makes something for it, unless an earlier pass of its
    /// own queue has waited for that or a later one.
    /// </summary>
    void UpdateSynchronization()
    {
        if (!RenderPasses.Exists(static pass => pass is { AsyncCompute: true, Culled: false }))
            return;
        int lastWaitOfDrawing = -1;
        int lastWaitOfComputing = -1;
        foreach (NBRPRenderPass pass in RenderPasses)
        {
            if (pass.Culled)
                continue;
            int producer = -1;
            foreach (PassInput input in pass.Inputs)
                producer = Math.Max(producer, LatestProducer(pass, input.Handle));
            foreach (ResourceProxy output in pass.Outputs)
                producer = Math.Max(producer, LatestProducer(pass, output));
            ref int lastWait = ref pass.AsyncCompute ? ref lastWaitOfComputing : ref lastWaitOfDrawing;
            if (producer <= lastWait)
                continue;
            lastWait = producer;
            pass.WaitsFor = RenderPasses[producer];
            pass.WaitsFor.NeedsFence = true;
        }
    }

    /// <summary>The last pass before this one that writes the resource, if that runs on the other queue; else -1.</summary>
    static int LatestProducer(NBRPRenderPass pass, ResourceProxy handle)
    {
        NBRPRenderPass? latest = null;
        foreach (NBRPRenderPass writer in handle.WritePasses)
            if (!writer.Culled && writer.Index < pass.Index && writer.Index >= (latest?.Index ?? 0))
                latest = writer;
        return latest is not null && latest.AsyncCompute != pass.AsyncCompute ? latest.Index : -1;
    }
}
