/*
 * Runs one render pass, on the graphics queue or, if it is asynchronous, on a background compute
 * queue. ExcutePass drives the steps, and RunRenderFunction submits the commands and handles
 * fences between passes. The command buffer is emptied after each submission, so that no command
 * is executed twice.
 */
using Engine.Rendering;

namespace NimbraRenderer;

// Execution of a pass: create its outputs, bind its inputs and targets, record and submit its commands, and release the resources
// that no later pass uses.
public partial class NBRPRenderGraph
{
    private protected void ExcutePass(NBRPRenderPass pass, RenderContext context, CommandBuffer cmd)
    {
        foreach (ResourceProxy output in pass.Outputs)
            output.Create();
        foreach (ResourceProxy internalResource in pass.Internals)
            internalResource.Create();

        BindInputs(pass, cmd);
        RenderTargetManager.SetRenderTarget(pass, context, cmd);
        long missingBefore = context.MissingDraws;
        RunRenderFunction(pass, context, cmd);
        MarkIncomplete(pass, context, missingBefore);
        // An asynchronous pass may still be running on the GPU here. Its resources are released by
        // the pass that awaits it, after that pass has recorded the wait for the fence.
        if (!pass.AsyncCompute)
            ReleasePassResource(pass);
    }

    private protected static void BindInput(PassInput input, CommandBuffer cmd)
    {
        // An input without a shader property still counts for culling and lifetime, but is not
        // bound.
        if (input.NameId == InputIDConst.None)
            return;
        if (input.Handle is ComputeBufferResource buffer)
            cmd.SetGlobalBuffer(input.NameId, buffer.GraphicResource);
        else if (input.Handle is TextureResource texture)
            cmd.SetGlobalTexture(input.NameId, texture.Identifier);
    }

    static void BindInputs(NBRPRenderPass pass, CommandBuffer cmd)
    {
        foreach (PassInput input in pass.Inputs)
            BindInput(input, cmd);
    }

    void RunRenderFunction(NBRPRenderPass pass, RenderContext context, CommandBuffer cmd)
    {
        // Submits the bindings and targets first, so that the flag is set on an empty buffer and
        // only the commands of this pass run asynchronously.
        Submit(context, cmd);
        if (pass.AsyncCompute)
            cmd.SetExecutionFlags(ExecutionFlags.AsyncCompute);
        if (pass.AwaitedPass is { } producer)
        {
            cmd.WaitOnFence(producer.Fence);
            if (producer.AsyncCompute)
                ReleasePassResource(producer);
        }
        pass.Excute(context, cmd);
        if (pass.NeedsFence)
            pass.Fence = cmd.CreateFence();
        if (pass.AsyncCompute)
        {
            context.ExecuteAsync(cmd, QueuePriority.Background);
            cmd.Clear();
            // Without this reset, the next commands in the buffer would still be marked as
            // asynchronous.
            cmd.SetExecutionFlags(ExecutionFlags.None);
        }
        else
            Submit(context, cmd);
    }

    /// <summary>Releases the resources of a pass that no later pass uses. Persistent resources are kept.</summary>
    private protected static void ReleasePassResource(NBRPRenderPass pass)
    {
        foreach (PassInput input in pass.Inputs)
            ReleaseAfterLastUse(pass, input.Handle);
        foreach (ResourceProxy output in pass.Outputs)
            ReleaseAfterLastUse(pass, output);
        // FindLastUses does not track internal resources, so they are released without a check.
        foreach (ResourceProxy internalResource in pass.Internals)
            internalResource.Release();
    }

    static void ReleaseAfterLastUse(NBRPRenderPass pass, ResourceProxy handle)
    {
        // For example, a texture with LastUse 7 survives pass 4 and is released after pass 7.
        if (!handle.IsPersistent && handle.LastUse <= pass.Index)
            handle.Release();
    }

    private protected static void Submit(RenderContext context, CommandBuffer cmd)
    {
        context.Execute(cmd);
        cmd.Clear();
    }
}
