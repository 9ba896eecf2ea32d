using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Methods for set-up functions, which declare the inputs and outputs of a pass. A name refers to a texture or buffer that was
// created earlier in the frame. "PrePassOut" refers to the output of the preceding effect.
public abstract partial class NBRPRenderPass
{
    public NBRPRenderResourceManager ResM => Graph.Resources;

    public ResourceProxy InputTexture(string name) => InputTexture(name, InputIDConst.None);

    /// <param name="nameID">The ID of the shader property to which the texture is bound before the pass runs.</param>
    public ResourceProxy InputTexture(string name, int nameID) => InputTexture(GetTexture(name), nameID);

    public ResourceProxy InputTexture(ResourceProxy handle, int nameID) => AddInput(handle, nameID);

    public ResourceProxy InputBuffer(string name, int nameid) => InputBuffer(GetBuffer(name), nameid);

    public ResourceProxy InputBuffer(ResourceProxy handle, int nameid) => AddInput(handle, nameid);

    public ResourceProxy OutputTexture(ResourceProxy handle) => AddOutput(handle);

    public ResourceProxy OutputTexture(string name, NBRPTextureUsage usage) => OutputTexture(GetTexture(name), usage);

    public ResourceProxy OutputTexture(ResourceProxy handle, NBRPTextureUsage usage)
    {
        AddOutput(handle);
        if (usage == NBRPTextureUsage.ColorBuffer)
            ColorBuffers.Add(CreateAttachment(handle));
        else if (usage == NBRPTextureUsage.DepthBuffer)
            SetDepthAttachment(CreateAttachment(handle));
        return handle;
    }

    /// <summary>Declares a texture that the pass writes in a compute shader or that it binds as a render target itself.</summary>
    public ResourceProxy OutputTextureAsCompute(string name) => AddOutput(GetTexture(name));

    public ResourceProxy OutputTextureAsCompute(ResourceProxy handle) => AddOutput(handle);

    public ResourceAttachment OutputTextureAsColor(string name, LoadStoreActionType load, LoadStoreActionType store) =>
        OutputTextureAsColor(GetTexture(name), load, store);

    public ResourceAttachment OutputTextureAsColor(ResourceProxy handle, LoadStoreActionType load, LoadStoreActionType store)
    {
        OutputTexture(handle, NBRPTextureUsage.ColorBuffer);
        ResourceAttachment attachment = ColorBuffers[^1];
        (attachment.loadAction, attachment.storeAction) = (load, store);
        return attachment;
    }

    public ResourceAttachment OutputTextureAsColor(string name, ClearFlags clearFlag, Color color) =>
        OutputTextureAsColor(GetTexture(name), clearFlag, color);

    public ResourceAttachment OutputTextureAsColor(ResourceProxy handle, ClearFlags clearFlag, Color color)
    {
        ResourceAttachment attachment = OutputTextureAsColor(
            handle,
            LoadStoreActionType.LoadClear,
            LoadStoreActionType.StoreAuto
        );
        (attachment.clearFlag, attachment.clearColor) = (clearFlag, color);
        return attachment;
    }

    public ResourceAttachment OutputTextureAsDepth(string name)
    {
        OutputTexture(name, NBRPTextureUsage.DepthBuffer);
        return DepthBuffer!;
    }

    public ResourceAttachment OutputTextureAsDepth(string name, ClearFlags clearFlag, float depth, uint stencil)
    {
        ResourceAttachment attachment = OutputTextureAsDepth(name);
        attachment.loadAction = LoadStoreActionType.LoadDontCare;
        (attachment.clearFlag, attachment.clearDepth, attachment.clearStencil) = (clearFlag, depth, stencil);
        return attachment;
    }

    public ResourceProxy OutputBuffer(string name) => AddOutput(GetBuffer(name));

    public ResourceProxy OutputBuffer(ResourceProxy handle) => AddOutput(handle);

    public ResourceProxy CreateComputeBuffer(string name, in ComputeBufferDesc desc, bool global) =>
        ResM.CreateComputeBuffer(name, desc, global);

    public bool HandleExist(string name) => ResM.HandleExist(name, ResourceType.Texture);

    /// <summary>
    /// Replaces "PrePassOut" in the outputs with a texture. If "PrePassOut" is a color attachment, the texture becomes the last
    /// color attachment.
    /// </summary>
    internal void WriteAsPrePassOut(ResourceProxy handle)
    {
        Outputs.Remove(ResourceProxy.PrePassOutProxy);
        AddOutput(handle);
        if (FindAttachment(ResourceProxy.PrePassOutProxy) is not { } attachment)
            return;
        attachment.handle = handle;
        // Only the scene's color buffer may be cleared at its first attachment. Other textures already contain the output of an
        // effect, which may not have used an attachment.
        attachment.firstAutoClear &= handle == Graph.ColorBuffer;
        if (ColorBuffers.Remove(attachment))
            ColorBuffers.Add(attachment);
    }

    ResourceProxy GetTexture(string name) => ResM.GetHandle(name, ResourceType.Texture);

    ResourceProxy GetBuffer(string name) => ResM.GetHandle(name, ResourceType.ComputeBuffer);

    ResourceProxy AddInput(ResourceProxy handle, int nameId)
    {
        foreach (PassInput input in Inputs)
            if (input.Handle == handle)
                throw new ArgumentException($"{PassName} declares the input {handle.Name} twice.");
        Inputs.Add(new(handle, nameId));
        return handle;
    }

    ResourceProxy AddOutput(ResourceProxy handle)
    {
        Outputs.Add(handle);
        handle.WritePasses.Add(this);
        return handle;
    }

    void SetDepthAttachment(ResourceAttachment attachment)
    {
        if (DepthBuffer is not null)
            NBRPObjectPool<ResourceAttachment>.Return(DepthBuffer);
        DepthBuffer = attachment;
    }

    static ResourceAttachment CreateAttachment(ResourceProxy handle)
    {
        ResourceAttachment attachment = NBRPObjectPool<ResourceAttachment>.Borrow();
        attachment.handle = handle;
        return attachment;
    }
}
