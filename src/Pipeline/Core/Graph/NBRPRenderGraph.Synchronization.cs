namespace NimbraRenderer;

// Synchronization between the graphics queue and the asynchronous compute queue.
public partial class NBRPRenderGraph
{
    /// <summary>
    /// Makes each pass wait for the latest pass on the other queue that writes one of its resources. No wait is needed if an
    /// earlier pass on the same queue has already waited for that pass or for a later one.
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

    /// <summary>
    /// Returns the index of the last earlier pass that writes the resource if that pass runs on the other queue, otherwise -1.
    /// </summary>
    static int LatestProducer(NBRPRenderPass pass, ResourceProxy handle)
    {
        NBRPRenderPass? latest = null;
        foreach (NBRPRenderPass writer in handle.WritePasses)
            if (!writer.Culled && writer.Index < pass.Index && writer.Index >= (latest?.Index ?? 0))
                latest = writer;
        return latest is not null && latest.AsyncCompute != pass.AsyncCompute ? latest.Index : -1;
    }
}
