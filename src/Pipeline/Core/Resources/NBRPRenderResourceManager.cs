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
    readonly Dictionary<string, ResourceProxy>[] ofFrame =
    [
        [],
        [],
    ];
    readonly Dictionary<string, ResourceProxy>[] persistent =
    [
        [],
        [],
    ];
    readonly TextureResourcePool textures = new();
    readonly ComputeBufferResourcePool buffers = new();

    /// <param name="global">
    /// Whether the texture is persistent. If a persistent texture with this name exists, it is returned. Its content is kept
    /// unless the description has changed.
    /// </param>
    public ResourceProxy CreateTexture(string name, in TextureDesc desc, bool global = false)
    {
        TextureResource texture = FindTexture(name, global);
        texture.Describe(desc);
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
        ComputeBufferResource buffer = Find<ComputeBufferResource>(name, ResourceType.ComputeBuffer, global);
        buffer.Pool = buffers;
        buffer.Describe(desc);
        return buffer;
    }

    /// <summary>Returns the handle with a name. Throws an exception if there is none.</summary>
    public ResourceProxy GetHandle(string name, ResourceType type)
    {
        if (
            ofFrame[(int)type].TryGetValue(name, out ResourceProxy? handle) || persistent[(int)type].TryGetValue(name, out handle)
        )
            return handle;
        if (type == ResourceType.Texture && name == RTNameConst.PrePassOut)
            return ResourceProxy.PrePassOutProxy;
        throw new KeyNotFoundException($"Can not find handle named: {name}");
    }

    public bool HandleExist(string name, ResourceType type) =>
        ofFrame[(int)type].ContainsKey(name) || persistent[(int)type].ContainsKey(name);

    /// <summary>
    /// Returns the identifier with which command buffers draw to or read a texture. It is None if the texture is not allocated.
    /// </summary>
    public RenderTargetId GetIdentifier(ResourceProxy handle) => ((TextureResource)handle).Identifier;

    public RenderTexture? GetRenderTexture(ResourceProxy handle) => ((TextureResource)handle).GraphicResource;

    public ComputeBuffer? GetComputeBuffer(ResourceProxy handle) => ((ComputeBufferResource)handle).GraphicResource;

    /// <summary>Releases the content of a persistent texture. The next pass that writes to it gets a new texture.</summary>
    public void DeletePersistentResource(string name)
    {
        if (persistent[(int)ResourceType.Texture].TryGetValue(name, out ResourceProxy? texture))
            texture.Release();
    }

    /// <summary>Returns whether any pass of this frame that was not culled writes to a persistent texture.</summary>
    internal bool IsWritten(string name) =>
        persistent[(int)ResourceType.Texture].TryGetValue(name, out ResourceProxy? texture)
        && texture.WritePasses.Exists(static pass => !pass.Culled);

    /// <summary>Adds all passes that write to persistent resources, which are the output of a frame.</summary>
    internal void FindPurpose(Queue<NBRPRenderPass> needed)
    {
        foreach (var table in persistent)
        foreach (ResourceProxy handle in table.Values)
            NeedWriters(needed, handle);
    }

    /// <summary>Adds the passes that write to a resource. Each resource is only processed once.</summary>
    internal static void NeedWriters(Queue<NBRPRenderPass> needed, ResourceProxy handle)
    {
        if (handle.IsNeeded)
            return;
        handle.IsNeeded = true;
        foreach (NBRPRenderPass writer in handle.WritePasses)
            needed.Enqueue(writer);
    }

    /// <param name="isWhole">Whether all draws of the frame were executed, that is, all shader programs were ready.</param>
    internal void FrameEnd(bool isWhole)
    {
        ForgetAll(ofFrame);
        foreach (var table in persistent)
        foreach (ResourceProxy handle in table.Values)
            handle.ResetFrame();
        // In an incomplete frame, fallback programs may still read textures that are no longer updated, such as a shadow map
        // after shadows were disabled.
        if (!isWhole)
            return;
        textures.CollectAndClear();
        buffers.CollectAndClear();
    }

    /// <summary>Frees all pooled textures and buffers.</summary>
    internal void FreeUnused()
    {
        textures.CleanUp();
        buffers.CleanUp();
    }

    internal void CleanUp()
    {
        ForgetAll(ofFrame);
        ForgetAll(persistent);
        FreeUnused();
    }

    void ForgetAll(Dictionary<string, ResourceProxy>[] tables)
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
        TextureResource texture = Find<TextureResource>(name, ResourceType.Texture, isPersistent);
        texture.Pool = textures;
        return texture;
    }

    /// <summary>Returns the persistent handle with a name, or creates a handle.</summary>
    T Find<T>(string name, ResourceType type, bool isPersistent)
        where T : ResourceProxy, ObjectAlloc, new()
    {
        var table = (isPersistent ? persistent : ofFrame)[(int)type];
        if (table.TryGetValue(name, out ResourceProxy? known))
            return isPersistent ? (T)known : throw new ArgumentException($"Invalid Name, {name} has already existed!");
        T handle = NBRPObjectPool<T>.Borrow();
        (handle.Name, handle.IsPersistent) = (name, isPersistent);
        table.Add(name, handle);
        return handle;
    }
}
