using Ambrix.AssetBundles;
using Engine;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>The base class for components that display a texture from the atlas in the UI element on their object.</summary>
public abstract class SubTextureAgent : Component
{
    /// <summary>
    /// The maximum width and height of a texture in the atlas. Larger textures would leave too little space for others.
    /// </summary>
    const int MaxSize = 512;

    /// <summary>
    /// The number of frames between two checks of the element's size. The texture is packed again when two consecutive checks
    /// find the same new size, which ignores the sizes during an animation.
    /// </summary>
    const int CheckInterval = 20;

    Vector2Int lastSize;
    bool wasChanging;

    /// <summary>The atlas that contains the texture, or null.</summary>
    [NotStored]
    public TextureAtlas? textureAtlas;

    /// <summary>
    /// The asset path of the texture. Elements that show the same path in the same size share one copy in the atlas.
    /// </summary>
    public string sourcePath = "";

    /// <summary>The position of the texture in the atlas, in pixels.</summary>
    [NotStored]
    public RectInt position;

    /// <summary>Gets whether the element still displays the texture that the agent has assigned.</summary>
    internal bool IsDisplayed => textureAtlas is not null && FindDisplayedArea(textureAtlas) == position;

    /// <summary>Gets whether the element displays the texture and is not loading another one.</summary>
    bool KeepsTexture => IsDisplayed && GetComponent<GraphicTextureLoader>() is not { IsLoading: true };

    /// <summary>
    /// Displays a texture through the atlas, which stores it under the path. The element displays the texture directly, without
    /// a call of <paramref name="onSuccess"/>, if the texture is too large, if the atlas is full, or if the element has a
    /// custom material. If <see cref="TextureUtil.CanDraw"/> is false, the element does not change.
    /// </summary>
    public void PackTexture(string path, Texture? texture, Action? onSuccess = null)
    {
        // A custom material may apply masks and other textures, which would then cover the entire atlas.
        bool usesDefaultMaterial = GetComponent<Graphic>() is not { } element || element.material == element.defaultMaterial;
        if (!texture.Exists() || texture.width > MaxSize || texture.height > MaxSize || !usesDefaultMaterial)
        {
            Release();
            if (texture.Exists())
                BeforePackTexture(texture);
            Destroy(this);
            return;
        }
        if (!TextureUtil.CanDraw)
            return;
        lastSize = GetSize();
        Vector2Int size = GetPackedSize(texture);
        if (path != sourcePath || (size.x, size.y) != (position.width, position.height) || textureAtlas is { IsDestroyed: true })
            Release();
        if (textureAtlas is not null)
        {
            textureAtlas.UpdateSubTexture(this, path, texture, area => OnPacked(textureAtlas, area));
            return;
        }
        sourcePath = path;
        TextureAtlasManager.instance.NewSubTexture(this, path, texture, size.x, size.y, OnPacked);
        if (textureAtlas is null)
            BeforePackTexture(texture);

        void OnPacked(TextureAtlas atlas, RectInt area)
        {
            (textureAtlas, position) = (atlas, area);
            AfterPackTexture(texture);
            onSuccess?.Invoke();
        }
    }

    /// <summary>Returns the displayed size of the element in pixels of the window.</summary>
    public abstract Vector2Int GetSize();

    /// <summary>Displays a texture directly, without the atlas.</summary>
    public virtual void BeforePackTexture(Texture texture) { }

    /// <summary>Displays the area of the atlas that contains the texture.</summary>
    public virtual void AfterPackTexture(Texture texture) { }

    public override void OnCreate()
    {
        // A copied element displays the same area, so count another reference to it.
        if (textureAtlas is not null || TextureAtlasManager.Current is not { } atlas || FindDisplayedArea(atlas) is not { } area)
            return;
        if (atlas.Find(sourcePath, area) is { } entry)
        {
            entry.refCount++;
            (textureAtlas, position) = (atlas, area);
        }
        else
            BeforePackTexture(TextureUtil.EmptyTexture);
    }

    public override void Update()
    {
        // Distribute the checks of all agents over several frames.
        if ((Time.frameCount + GetInstanceID()) % CheckInterval != 0)
            return;
        Vector2Int size = GetSize();
        bool isChanging = size != lastSize;
        if (wasChanging && !isChanging)
            Refresh();
        (lastSize, wasChanging) = (size, isChanging);
    }

    /// <summary>
    /// Packs the texture again if the displayed size of the element has changed, for example after the window was enlarged.
    /// </summary>
    void Refresh()
    {
        string path = sourcePath;
        if (
            !KeepsTexture
            || GetSize() == new Vector2Int(position.width, position.height)
            || !AssetSystem.CheckAssetPathIsValid(AssetSystem.GetAssetRealPatah(path))
        )
            return;
        new AssetLoad(path, typeof(Texture2D)).PassTo<Texture2D>(
            this,
            texture =>
            {
                if (KeepsTexture && sourcePath == path)
                    PackTexture(path, texture);
            }
        );
    }

    /// <summary>
    /// Releases the area in the atlas. An element that displays it becomes empty, because the area may be reused for another
    /// texture.
    /// </summary>
    internal void Release()
    {
        if (textureAtlas is not { } atlas)
            return;
        if (IsDisplayed)
            BeforePackTexture(TextureUtil.EmptyTexture);
        textureAtlas = null;
        atlas.ReleaseSubTexture(this);
    }

    /// <summary>Returns the area of the atlas that the element displays, or null if it displays another texture.</summary>
    private protected abstract RectInt? FindDisplayedArea(TextureAtlas atlas);

    /// <summary>Returns the size at which the texture is stored in the atlas. It is never larger than the texture.</summary>
    private protected virtual Vector2Int GetPackedSize(Texture texture)
    {
        Vector2Int size = GetSize();
        return new(Math.Min(size.x, texture.width), Math.Min(size.y, texture.height));
    }

    private protected static Vector2Int GetDisplayedSize(Graphic? element)
    {
        if (element is null)
            return default;
        float pixelsPerUnit = element.canvas?.pixelsPerUnit is > 0f and var value ? value : 1f;
        Vector2 scale = Vector2.one;
        Transform? root = element.canvas?.rootCanvas.transform;
        for (Transform? parent = element.transform.parent; parent is not null && parent != root; parent = parent.parent)
            scale = Vector2.Scale(scale, parent.localScale);
        // Ignore scales below 1: the panel may be in the middle of an opening animation.
        scale = Vector2.Max(scale, Vector2.one);
        Vector2 size = Vector2.Scale(element.rectTransform.rect.size, element.transform.localScale) * pixelsPerUnit;
        return new((int)MathF.Round(size.x * scale.x), (int)MathF.Round(size.y * scale.y));
    }

    // This is also called for objects that were never active.
    protected override void DestroyCore()
    {
        base.DestroyCore();
        Release();
    }
}
