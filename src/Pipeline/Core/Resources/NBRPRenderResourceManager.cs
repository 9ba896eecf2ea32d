using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Knows the textures and buffers of one camera by name and holds the real ones while they are needed.</summary>
public sealed class NBRPRenderResourceManager
{
    public ResourceProxy CreateTexture(string name, in TextureDesc desc, bool global) => throw new NotImplementedException();

    public ResourceProxy ImportTexture(string name, RenderTargetId identifier) => throw new NotImplementedException();

    public ResourceProxy CreateComputeBuffer(string name, in ComputeBufferDesc desc, bool global) =>
        throw new NotImplementedException();

    /// <summary>The handle of that name; throws when there is none.</summary>
    public ResourceProxy GetHandle(string name, ResourceType type) => throw new NotImplementedException();

    public bool HandleExist(string name, ResourceType type) => throw new NotImplementedException();

    /// <summary>What to draw to or read; an empty identifier while there is no real texture.</summary>
    public RenderTargetId GetIdentifier(ResourceProxy handle) => throw new NotImplementedException();

    public RenderTexture? GetRenderTexture(ResourceProxy handle) => throw new NotImplementedException();

    public ComputeBuffer? GetComputeBuffer(ResourceProxy handle) => throw new NotImplementedException();

    /// <summary>Frees the texture behind a persistent handle; the next pass that writes it gets a new one.</summary>
    public void DeletePersistentResource(string name) => throw new NotImplementedException();
}
