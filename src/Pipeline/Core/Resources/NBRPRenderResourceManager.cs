using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Knows the textures and buffers of one camera by name. Those of a frame are forgotten when it ends; persistent ones and
/// imported textures stay. A frame's own come first where both have a name.
/// </summary>
public sealed class NBRPRenderResourceManager
{
    // Textures and buffers may share a name, so each type has tables of its own.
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
    /// The texture is persistent. Asked for again by the same name it is still there, with its content unless the
    /// description has changed.
    /// </param>
    public ResourceProxy CreateTexture(string name, in TextureDesc desc, bool global = false)
    {
        TextureResource texture = FindTexture(name, global);
        texture.Describe(desc);
        return texture;
    }

    /// <summary>Makes a texture that belongs to somebody else known under a name, in place of the one that had it.</summary>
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

    /// <summary>The handle of that name; throws when there is none.</summary>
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

    /// <summary>What to draw to or read: none while there is no real texture, which shaders read as their default.</summary>
    public RenderTargetId GetIdentifier(ResourceProxy handle) => ((TextureResource)handle).Identifier;

    public RenderTexture? GetRenderTexture(ResourceProxy handle) => ((TextureResource)handle).GraphicResource;

    public ComputeBuffer? GetComputeBuffer(ResourceProxy handle) => ((ComputeBufferResource)handle).GraphicResource;

    /// <summary>Gives up the content of a persistent texture. The next pass that writes it gets a new one.</summary>
    public void DeletePersistentResource(string name)
    {
        if (persistent[(int)ResourceType.Texture].TryGetValue(name, out ResourceProxy? texture))
            texture.Release();
    }

    /// <summary>Some pass of the frame that runs writes the persistent texture.</summary>
    internal bool IsWritten(string name) =>
        persistent[(int)ResourceType.Texture].TryGetValue(name, out ResourceProxy? texture)
        && texture.WritePasses.Exists(static pass => !pass.Culled);

    /// <summary>Adds the passes that write something persistent, which is what a frame is rendered for.</summary>
    internal void FindPurpose(Queue<NBRPRenderPass> needed)
    {
        foreach (var table in persistent)
        foreach (ResourceProxy handle in table.Values)
            NeedWriters(needed, handle);
    }

    /// <summary>Adds the passes that write a resource, once.</summary>
    internal static void NeedWriters(Queue<NBRPRenderPass> needed, ResourceProxy handle)
    {
        if (handle.IsNeeded)
            return;
        handle.IsNeeded = true;
        foreach (NBRPRenderPass writer in handle.WritePasses)
            needed.Enqueue(writer);
    }

    /// <param name="isWhole">The driver was ready for all that was drawn.</param>
    internal void FrameEnd(bool isWhole)
    {
        ForgetAll(ofFrame);
        foreach (var table in persistent)
        foreach (ResourceProxy handle in table.Values)
            handle.ResetFrame();
        // Programs that stand in for others may read what is not made any more, such as the shadow map after shadows have been switched off.
        if (!isWhole)
            return;
        textures.CollectAndClear();
        buffers.CollectAndClear();
    }

    /// <summary>Frees what waits for its next use: after a change of size nobody will ask for it.</summary>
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

    /// <summary>The persistent handle of the name, or a new handle.</summary>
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
