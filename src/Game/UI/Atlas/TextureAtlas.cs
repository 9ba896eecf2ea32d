using Engine;

namespace VoskPallad;

/// <summary>
/// Pictures of the UI in one texture, so that many elements can be drawn at once. Each lies there in the size in which it is seen.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed class TextureAtlas
{
    const int MostSize = 2048;

    /// <summary>
    /// The outermost texels of each picture are repeated around it: where it is filtered, nothing of its neighbours shines through. At the
    /// edges of the atlas that is done by the texture itself, so the packer's space is so much larger.
    /// </summary>
    const int Margin = 1;

    public IBinaryPacker packer;

    /// <summary>What the pictures are drawn to.</summary>
    public RenderTexture texture;

    /// <summary>The same for those who need a plain texture, as sprites do.</summary>
    public Texture2D texture2D;

    public Dictionary<(string Path, int Width, int Height), SubTextureInfo> subTextures = [];

    public TextureAtlas(int size, RenderTextureFormat format)
    {
        int edge = Math.Clamp(size, 1, MostSize);
        if (format == RenderTextureFormat.Depth || !DeviceInfo.SupportsRenderTextureFormat(format))
            format = RenderTextureFormat.Default;
        texture = new(edge, edge, 0, format) { name = "Atlas" };
        texture2D = new(edge, edge, texture.graphicsFormat) { name = "Atlas", wrapMode = TextureWrapMode.Clamp };
        texture2D.Apply(updateMipmaps: false, makeNoLongerReadable: true);
        packer = new GreedyPacker(edge + 2 * Margin, edge + 2 * Margin);
    }

    /// <summary>Its pictures are gone, and nothing can be added any more.</summary>
    public bool IsDestroyed => !texture.Exists();

    public void Destroy()
    {
        Engine.Object.Destroy(texture);
        Engine.Object.Destroy(texture2D);
    }

    /// <summary>Gives an agent a place for its picture. When there is none left, <paramref name="onSuccess"/> is not called.</summary>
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
            RectInt place = FindPlace(width, height);
            if (place.width < 1)
                return;
            subTextures[(path, width, height)] = entry = new(path, place);
        }
        entry.refCount++;
        Draw(entry, subTexture);
        onSuccess?.Invoke(this, entry.rect);
    }

    /// <summary>Lets an agent show its picture anew, which may be another one under the same path.</summary>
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

    /// <summary>The agent does not show its picture any longer. After the last one its place is free.</summary>
    public void ReleaseSubTexture(SubTextureAgent agent)
    {
        if (Find(agent.sourcePath, agent.position) is not { } entry || --entry.refCount > 0)
            return;
        subTextures.Remove((entry.path, entry.rect.width, entry.rect.height));
        packer.Remove(WithMargin(entry.rect));
    }

    /// <summary>The picture of a path, if it is the one at this place.</summary>
    internal SubTextureInfo? Find(string path, RectInt place) =>
        subTextures.TryGetValue((path, place.width, place.height), out SubTextureInfo? entry) && entry.rect == place
            ? entry
            : null;

    RectInt FindPlace(int width, int height)
    {
        if (width < 1 || height < 1)
            return default;
        RectInt place = packer.Insert(width + 2 * Margin, height + 2 * Margin);
        if (place.width < 1 && GiveBackUnseen())
            place = packer.Insert(width + 2 * Margin, height + 2 * Margin);
        return place with { width = place.width - 2 * Margin, height = place.height - 2 * Margin };
    }

    /// <summary>Scripts may have given an element another picture without a word to its agent.</summary>
    bool GiveBackUnseen()
    {
        int before = subTextures.Count;
        foreach (SubTextureAgent agent in SceneObject.FindComponents<SubTextureAgent>(includeInactive: true))
            if (agent.textureAtlas == this && !agent.IsSeen)
                agent.Release();
        return subTextures.Count < before;
    }

    void Draw(SubTextureInfo entry, Texture picture)
    {
        if (entry.Drawn == (picture.GetInstanceID(), picture.updateCount))
            return;
        TextureUtil.DrawTexture(picture, texture, entry.rect, Margin);
        RectInt drawn = WithMargin(entry.rect);
        TextureUtil.RenderTextureToTexture(texture, texture2D, drawn with { x = drawn.x - Margin, y = drawn.y - Margin });
        entry.Drawn = (picture.GetInstanceID(), picture.updateCount);
    }

    /// <summary>What the packer knows the place by: its space begins a margin to the left of the texture and below it.</summary>
    static RectInt WithMargin(RectInt place) =>
        place with
        {
            width = place.width + 2 * Margin,
            height = place.height + 2 * Margin,
        };
}
