using Ambrix.AssetBundles;
using Engine;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>Lets the element on its object show a picture out of the atlas.</summary>
public abstract class SubTextureAgent : Component
{
    /// <summary>Larger pictures would leave no room for others.</summary>
    const int MostSize = 512;

    /// <summary>Every so many frames the element's size is looked at. One that is found twice is final: what grows has many.</summary>
    const int QuietFrames = 20;

    Vector2Int seenSize;
    bool wasChanging;

    /// <summary>The atlas that holds the picture, or null.</summary>
    [NotStored]
    public TextureAtlas? textureAtlas;

    /// <summary>The path of the picture, by which elements share it.</summary>
    public string sourcePath = "";

    /// <summary>Where the picture lies in the atlas.</summary>
    [NotStored]
    public RectInt position;

    /// <summary>The element still shows what the agent has given it.</summary>
    internal bool IsSeen => textureAtlas is not null && FindShown(textureAtlas) == position;

    /// <summary>The next picture comes in the right size anyway.</summary>
    bool IsToStay => IsSeen && GetComponent<ComingPicture>() is not { IsAwaited: true };

    /// <summary>
    /// Shows a texture by way of the atlas, which has it under the path. One that is too large for it, for which there is no room left, or
    /// that a material of the element's own shows is seen as it is, without the call.
    /// </summary>
    public void PackTexture(string path, Texture? texture, Action? onSuccess = null)
    {
        // Such a material may lay masks and other textures over the picture, which would lie over the whole atlas.
        bool isOrdinary = GetComponent<Graphic>() is not { } element || element.material == element.defaultMaterial;
        if (!texture.Exists() || texture.width > MostSize || texture.height > MostSize || !isOrdinary)
        {
            Release();
            if (texture.Exists())
                BeforePackTexture(texture);
            Destroy(this);
            return;
        }
        if (!TextureUtil.CanDraw)
            return;
        seenSize = GetSize();
        Vector2Int size = SizeFor(texture);
        if (path != sourcePath || (size.x, size.y) != (position.width, position.height) || textureAtlas is { IsDestroyed: true })
            Release();
        if (textureAtlas is not null)
        {
            textureAtlas.UpdateSubTexture(this, path, texture, place => Show(textureAtlas, place));
            return;
        }
        sourcePath = path;
        TextureAtlasManager.instance.NewSubTexture(this, path, texture, size.x, size.y, Show);
        if (textureAtlas is null)
            BeforePackTexture(texture);

        void Show(TextureAtlas atlas, RectInt place)
        {
            (textureAtlas, position) = (atlas, place);
            AfterPackTexture(texture);
            onSuccess?.Invoke();
        }
    }

    /// <summary>The size in which the element is seen, in pixels of the window.</summary>
    public abstract Vector2Int GetSize();

    /// <summary>Shows a texture as it is.</summary>
    public virtual void BeforePackTexture(Texture texture) { }

    /// <summary>Shows the piece of the atlas in which the texture has been drawn.</summary>
    public virtual void AfterPackTexture(Texture texture) { }

    public override void OnCreate()
    {
        // The copy of an element shows the same piece, and has to hold it as well.
        if (textureAtlas is not null || TextureAtlasManager.Current is not { } atlas || FindShown(atlas) is not { } place)
            return;
        if (atlas.Find(sourcePath, place) is { } entry)
        {
            entry.refCount++;
            (textureAtlas, position) = (atlas, place);
        }
        else
            BeforePackTexture(TextureUtil.Nothing);
    }

    public override void Update()
    {
        // Not all pictures in the same frame.
        if ((Time.frameCount + GetInstanceID()) % QuietFrames != 0)
            return;
        Vector2Int size = GetSize();
        bool isChanging = size != seenSize;
        if (wasChanging && !isChanging)
            Refresh();
        (seenSize, wasChanging) = (size, isChanging);
    }

    /// <summary>Packs the picture anew when the element is seen in another size now, as in a larger window.</summary>
    void Refresh()
    {
        string path = sourcePath;
        if (
            !IsToStay
            || GetSize() == new Vector2Int(position.width, position.height)
            || !AssetSystem.CheckAssetPathIsValid(AssetSystem.GetAssetRealPatah(path))
        )
            return;
        new AssetLoad(path, typeof(Texture2D)).GiveTo<Texture2D>(
            this,
            texture =>
            {
                if (IsToStay && sourcePath == path)
                    PackTexture(path, texture);
            }
        );
    }

    /// <summary>Gives the piece back. An element that shows it is empty then, as others may come to that place.</summary>
    internal void Release()
    {
        if (textureAtlas is not { } atlas)
            return;
        if (IsSeen)
            BeforePackTexture(TextureUtil.Nothing);
        textureAtlas = null;
        atlas.ReleaseSubTexture(this);
    }

    /// <summary>The place in the atlas that the element shows; null when it shows something else.</summary>
    private protected abstract RectInt? FindShown(TextureAtlas atlas);

    /// <summary>The size in which the texture is to lie in the atlas: never larger than it is.</summary>
    private protected virtual Vector2Int SizeFor(Texture texture)
    {
        Vector2Int size = GetSize();
        return new(Math.Min(size.x, texture.width), Math.Min(size.y, texture.height));
    }

    private protected static Vector2Int SizeOf(Graphic? element)
    {
        if (element is null)
            return default;
        float pixels = element.canvas?.pixelsPerUnit is > 0f and var density ? density : 1f;
        Vector2 enlarged = Vector2.one;
        Transform? screen = element.canvas?.rootCanvas.transform;
        for (Transform? panel = element.transform.parent; panel is not null && panel != screen; panel = panel.parent)
            enlarged = Vector2.Scale(enlarged, panel.localScale);
        // A panel that is shrunk may only be growing as it opens.
        enlarged = Vector2.Max(enlarged, Vector2.one);
        Vector2 size = Vector2.Scale(element.rectTransform.rect.size, element.transform.localScale) * pixels;
        return new((int)MathF.Round(size.x * enlarged.x), (int)MathF.Round(size.y * enlarged.y));
    }

    // Also when the object was never active.
    protected override void TakeApart()
    {
        base.TakeApart();
        Release();
    }
}
