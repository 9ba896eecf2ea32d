using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Manages the textures and buffers of one camera by name. Resources of a frame are released when the frame ends; persistent
/// resources and imported textures are kept. If both exist with the same name, the resource of the frame is used.
/// </summary>
public sealed class NBRPRenderResourceManager
{
    // Textures and buffers can have the same name, so each type has a separate table.
    readonly Dictionary<string, ResourceProxy>[] frameResources =
    [
        [],
        [],
    ];
    readonly Dictionary<string, ResourceProxy>[] persistentResources =
    [
        [],
        [],
    ];
    readonly TextureResourcePool texturePool = new();
    readonly ComputeBufferResourcePool bufferPool = new();

    /// <param name="global">
    /// Whether the resource is persistent. If a persistent resource with this name exists, it is returned. Its content is kept
    /// unless the description has changed.
    /// </param>
    public ResourceProxy CreateTexture(string name, in TextureDesc desc, bool global = false)
    {
        TextureResource texture = FindTexture(name, global);
        texture.SetDescription(desc);
        return texture;
    }

    /// <summary>
    /// Registers an external texture under a name. It replaces a texture that was imported under the same name.
    /// </summary>
    public ResourceProxy ImportTexture(string name, RenderTargetId identifier)
    {
        TextureResource texture = FindTexture(name, true);
        texture.Import(identifier);
        return texture;
    }

    /// <inheritdoc cref="CreateTexture"/>
    public ResourceProxy CreateComputeBuffer(string name, in ComputeBufferDesc desc, bool global = false)
    {
        ComputeBufferResource buffer = GetOrCreateHandle<ComputeBufferResource>(name, ResourceType.ComputeBuffer, global);
        buffer.Pool = bufferPool;
        buffer.SetDescription(desc);
        return buffer;
    }

    /// <summary>Returns the handle with a name. Throws an exception if there is none.</summary>
    public ResourceProxy GetHandle(string name, ResourceType type)
    {
        if (
            frameResources[(int)type].TryGetValue(name, out ResourceProxy? handle)
            || persistentResources[(int)type].TryGetValue(name, out handle)
        )
            return handle;
        if (type == ResourceType.Texture && name == RTNameConst.PrePassOut)
            return ResourceProxy.PrePassOutProxy;
        throw new KeyNotFoundException($"Can not find handle named: {name}");
    }

    public bool HandleExist(string name, ResourceType type) =>
        frameResources[(int)type].ContainsKey(name) || persistentResources[(int)type].ContainsKey(name);

    /// <summary>
    /// Returns the identifier with which command buffers draw to or read a texture. It is None if the texture is not allocated.
    /// </summary>
    public RenderTargetId GetIdentifier(ResourceProxy handle) => ((TextureResource)handle).Identifier;

    public RenderTexture? GetRenderTexture(ResourceProxy handle) => ((TextureResource)handle).GraphicResource;

    public ComputeBuffer? GetComputeBuffer(ResourceProxy handle) => ((ComputeBufferResource)handle).GraphicResource;

    /// <summary>Releases the content of a persistent texture. The next pass that writes to it gets a new texture.</summary>
    public void DeletePersistentResource(string name)
    {
        if (persistentResources[(int)ResourceType.Texture].TryGetValue(name, out ResourceProxy? texture))
            texture.Release();
    }

    /// <summary>Returns whether any pass of this frame that was not culled writes to a persistent texture.</summary>
    internal bool IsWritten(string name) =>
        persistentResources[(int)ResourceType.Texture].TryGetValue(name, out ResourceProxy? texture)
        && texture.WritePasses.Exists(static pass => !pass.Culled);

    /// <summary>Adds all passes that write to persistent resources, which are the output of a frame.</summary>
    internal void AddOutputWriters(Queue<NBRPRenderPass> neededPasses)
    {
        foreach (var table in persistentResources)
        foreach (ResourceProxy handle in table.Values)
            AddWriters(neededPasses, handle);
    }

    /// <summary>Adds the passes that write to a resource. Each resource is only processed once.</summary>
    internal static void AddWriters(Queue<NBRPRenderPass> neededPasses, ResourceProxy handle)
    {
        if (handle.IsNeeded)
            return;
        handle.IsNeeded = true;
        foreach (NBRPRenderPass writer in handle.WritePasses)
            neededPasses.Enqueue(writer);
    }

    /// <param name="isComplete">Whether all draws of the frame were executed, that is, all shader programs were ready.</param>
    internal void FrameEnd(bool isComplete)
    {
        ReleaseAll(frameResources);
        foreach (var table in persistentResources)
        foreach (ResourceProxy handle in table.Values)
            handle.ResetFrame();
        // In an incomplete frame, fallback programs may still read textures that are no longer updated, such as a shadow map
        // after shadows were disabled.
        if (!isComplete)
            return;
        texturePool.CollectAndClear();
        bufferPool.CollectAndClear();
    }

    /// <summary>Frees all pooled textures and buffers.</summary>
    internal void ClearPools()
    {
        texturePool.CleanUp();
        bufferPool.CleanUp();
    }

    internal void CleanUp()
    {
        ReleaseAll(frameResources);
        ReleaseAll(persistentResources);
        ClearPools();
    }

    void ReleaseAll(Dictionary<string, ResourceProxy>[] tables)
    {
        foreach (var table in tables)
        {
            foreach (ResourceProxy handle in table.Values)
            {
                handle.Release();
                handle.ReturnToPool();
            }
            table.Clear();
        }
    }

    TextureResource FindTexture(string name, bool isPersistent)
    {
        TextureResource texture = GetOrCreateHandle<TextureResource>(name, ResourceType.Texture, isPersistent);
        texture.Pool = texturePool;
        return texture;
    }

    T GetOrCreateHandle<T>(string name, ResourceType type, bool isPersistent)
        where T : ResourceProxy, ObjectAlloc, new()
    {
        var table = (isPersistent ? persistentResources : frameResources)[(int)type];
        if (table.TryGetValue(name, out ResourceProxy? existing))
            return isPersistent ? (T)existing : throw new ArgumentException($"Invalid Name, {name} has already existed!");
        T handle = NBRPObjectPool<T>.Borrow();
        (handle.Name, handle.IsPersistent) = (name, isPersistent);
        table.Add(name, handle);
        return handle;
    }
}
