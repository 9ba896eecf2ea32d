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
        int lastGraphicsWait = -1;
        int lastComputeWait = -1;
        foreach (NBRPRenderPass pass in RenderPasses)
        {
            if (pass.Culled)
                continue;
            int producer = -1;
            foreach (PassInput input in pass.Inputs)
                producer = Math.Max(producer, FindLatestProducer(pass, input.Handle));
            foreach (ResourceProxy output in pass.Outputs)
                producer = Math.Max(producer, FindLatestProducer(pass, output));
            ref int lastWait = ref pass.AsyncCompute ? ref lastComputeWait : ref lastGraphicsWait;
            if (producer <= lastWait)
                continue;
            lastWait = producer;
            pass.AwaitedPass = RenderPasses[producer];
            pass.AwaitedPass.NeedsFence = true;
        }
    }

    /// <summary>
    /// Returns the index of the last earlier pass that writes the resource if that pass runs on the other queue, otherwise -1.
    /// </summary>
    static int FindLatestProducer(NBRPRenderPass pass, ResourceProxy handle)
    {
        NBRPRenderPass? latest = null;
        foreach (NBRPRenderPass writer in handle.WritePasses)
            if (!writer.Culled && writer.Index < pass.Index && writer.Index >= (latest?.Index ?? 0))
                latest = writer;
        return latest is not null && latest.AsyncCompute != pass.AsyncCompute ? latest.Index : -1;
    }
}
