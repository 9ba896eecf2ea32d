using Engine;

namespace VoskPallad;

/// <summary>
/// A texture that contains many images of the UI, so that their elements can be drawn together. Each image is stored in the size
/// in which it is displayed.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed class TextureAtlas
{
    const int MaxSize = 2048;

    /// <summary>
    /// The width in texels of the border around each image. It repeats the image's outermost texels, so that filtering does not
    /// mix in neighboring images. At the edges of the atlas the texture's wrap mode does this, so the packer's space is larger
    /// than the atlas by one margin on each side.
    /// </summary>
    const int Margin = 1;

    public IBinaryPacker packer;

    /// <summary>The render texture that the images are drawn to.</summary>
    public RenderTexture texture;

    /// <summary>A copy of <see cref="texture"/> for users that need a <see cref="Texture2D"/>, such as sprites.</summary>
    public Texture2D texture2D;

    public Dictionary<(string Path, int Width, int Height), SubTextureInfo> subTextures = [];

    public TextureAtlas(int size, RenderTextureFormat format)
    {
        int edge = Math.Clamp(size, 1, MaxSize);
        if (format == RenderTextureFormat.Depth || !DeviceInfo.SupportsRenderTextureFormat(format))
            format = RenderTextureFormat.Default;
        texture = new(edge, edge, 0, format) { name = "Atlas" };
        texture2D = new(edge, edge, texture.graphicsFormat) { name = "Atlas", wrapMode = TextureWrapMode.Clamp };
        texture2D.Apply(updateMipmaps: false, makeNoLongerReadable: true);
        packer = new GreedyPacker(edge + 2 * Margin, edge + 2 * Margin);
    }

    /// <summary>Gets whether the atlas was destroyed. A destroyed atlas must not be used any more.</summary>
    public bool IsDestroyed => !texture.Exists();

    public void Destroy()
    {
        Engine.Object.Destroy(texture);
        Engine.Object.Destroy(texture2D);
    }

    /// <summary>
    /// Adds a texture for an agent. <paramref name="onSuccess"/> is not called if this fails, for example because the atlas is
    /// full.
    /// </summary>
    public void NewSubTexture(
        SubTextureAgent? agent,
        string path,
        Texture? subTexture,
        int width,
        int height,
        Action<TextureAtlas, RectInt>? onSuccess
    )
    {
        if (!agent.Exists() || !subTexture.Exists())
        {
            Debug.LogWarning("NewSubTexture参数错误!");
            return;
        }
        if (!TextureUtil.CanDraw)
            return;
        if (!subTextures.TryGetValue((path, width, height), out SubTextureInfo? entry))
        {
            RectInt area = ReserveArea(width, height);
            if (area.width < 1)
                return;
            subTextures[(path, width, height)] = entry = new(path, area);
        }
        entry.refCount++;
        Draw(entry, subTexture);
        onSuccess?.Invoke(this, entry.rect);
    }

    /// <summary>
    /// Draws the texture of an agent again if the path now refers to another texture, or if the contents have changed.
    /// </summary>
    public void UpdateSubTexture(SubTextureAgent? agent, string path, Texture? subTexture, Action<RectInt>? onSuccess)
    {
        if (!agent.Exists() || agent.textureAtlas != this || !subTexture.Exists() || Find(path, agent.position) is not { } entry)
        {
            Debug.LogWarning("UpdateSubTexture参数错误!");
            return;
        }
        Draw(entry, subTexture);
        onSuccess?.Invoke(entry.rect);
    }

    /// <summary>
    /// Releases an agent's reference to its texture. When the last reference is released, the area becomes free.
    /// </summary>
    public void ReleaseSubTexture(SubTextureAgent agent)
    {
        if (Find(agent.sourcePath, agent.position) is not { } entry || --entry.refCount > 0)
            return;
        subTextures.Remove((entry.path, entry.rect.width, entry.rect.height));
        packer.Remove(AddMargin(entry.rect));
    }

    /// <summary>Returns the texture with a path, or null if it is not at this position.</summary>
    internal SubTextureInfo? Find(string path, RectInt area) =>
        subTextures.TryGetValue((path, area.width, area.height), out SubTextureInfo? entry) && entry.rect == area ? entry : null;

    RectInt ReserveArea(int width, int height)
    {
        if (width < 1 || height < 1)
            return default;
        RectInt area = packer.Insert(width + 2 * Margin, height + 2 * Margin);
        if (area.width < 1 && ReleaseUnusedAreas())
            area = packer.Insert(width + 2 * Margin, height + 2 * Margin);
        return area with { width = area.width - 2 * Margin, height = area.height - 2 * Margin };
    }

    /// <summary>
    /// Releases the areas that are no longer displayed: scripts may have assigned another texture to an element without notifying
    /// its agent. Returns whether any area became free.
    /// </summary>
    bool ReleaseUnusedAreas()
    {
        int previousCount = subTextures.Count;
        foreach (SubTextureAgent agent in SceneObject.FindComponents<SubTextureAgent>(includeInactive: true))
            if (agent.textureAtlas == this && !agent.IsDisplayed)
                agent.Release();
        return subTextures.Count < previousCount;
    }

    void Draw(SubTextureInfo entry, Texture source)
    {
        if (entry.Source == (source.GetInstanceID(), source.updateCount))
            return;
        TextureUtil.DrawTexture(source, texture, entry.rect, Margin);
        RectInt drawnArea = AddMargin(entry.rect);
        TextureUtil.RenderTextureToTexture(
            texture,
            texture2D,
            drawnArea with
            {
                x = drawnArea.x - Margin,
                y = drawnArea.y - Margin,
            }
        );
        entry.Source = (source.GetInstanceID(), source.updateCount);
    }

    /// <summary>
    /// Converts a position in the atlas to the packer's space, which starts one margin to the left of the texture and below it.
    /// </summary>
    static RectInt AddMargin(RectInt area) => area with { width = area.width + 2 * Margin, height = area.height + 2 * Margin };
}
