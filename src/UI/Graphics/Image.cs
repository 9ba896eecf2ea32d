namespace Engine.UI;

/// <summary>Specifies how an image fills its rectangle.</summary>
[ScriptApi]
public enum ImageType
{
    /// <summary>The entire sprite is stretched.</summary>
    Simple = 0,

    /// <summary>
    /// The corners keep their size, the edges are stretched along their length, and the center is stretched in both directions.
    /// </summary>
    Sliced = 1,

    /// <summary>Like Sliced, but the edges and the center are repeated instead of stretched.</summary>
    Tiled = 2,

    /// <summary>Only a part of the sprite is visible, as in a progress bar or a dial.</summary>
    Filled = 3,
}

/// <summary>Specifies the direction in which a filled image grows.</summary>
[ScriptApi]
public enum FillMethod
{
    Horizontal = 0,
    Vertical = 1,

    /// <summary>Around the center.</summary>
    Radial = 2,
}

/// <summary>
/// Displays a sprite, or a rectangle in one color if it has no sprite. If the sprite is missing or was destroyed, the image
/// draws nothing.
/// </summary>
[ScriptApi]
public class Image : MaskableGraphic, ILayoutElement
{
    /// <summary>The pixels per unit at which a sprite has the same size on the canvas as in pixels.</summary>
    const float DefaultPixelsPerUnit = 100f;

    [Stored("sprite")]
    SpriteReference spriteReference;

    public Sprite? sprite
    {
        get => spriteReference.Value;
        set
        {
            NotifyImageAssigned();
            if (spriteReference.Value == value && !spriteReference.IsMissing)
                return;
            spriteReference = new(value);
            SetAllDirty();
        }
    }

    [Stored]
    public ImageType type
    {
        get;
        set
        {
            Set(ref field, value);
            SetLayoutDirty();
        }
    }

    /// <summary>
    /// Gets or sets whether a simple or filled image keeps the aspect ratio of its sprite within the rectangle.
    /// </summary>
    [Stored]
    public bool preserveAspect
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets whether a sliced or tiled image draws its center, not only its border.</summary>
    [Stored]
    public bool fillCenter
    {
        get;
        set => Set(ref field, value);
    } = true;

    [Stored]
    public FillMethod fillMethod
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets the visible fraction of a filled image, from 0 to 1.</summary>
    [Stored]
    public float fillAmount
    {
        get;
        set => Set(ref field, Mathf.Clamp01(value));
    } = 1f;

    /// <summary>
    /// Gets or sets where a filled image starts. Horizontal: left (0) or right (1). Vertical: bottom (0) or top (1). Radial:
    /// bottom (0), right (1), top (2) or left (3).
    /// </summary>
    [Stored]
    public int fillOrigin
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets whether a radially filled image grows clockwise.</summary>
    [Stored]
    public bool fillClockwise
    {
        get;
        set => Set(ref field, value);
    } = true;

    public override Texture? mainTexture =>
        spriteReference.IsUnavailable ? null
        : ValidSprite is { } sprite ? sprite.texture
        : Texture2D.whiteTexture;

    /// <summary>
    /// Gets the width of the sprite, or of its borders if the center is stretched or repeated. Returns -1 without a sprite.
    /// </summary>
    public virtual float preferredWidth => GetPreferredSize(0);

    public virtual float preferredHeight => GetPreferredSize(1);

    public virtual float minWidth => -1f;
    public virtual float minHeight => -1f;
    public virtual float flexibleWidth => -1f;
    public virtual float flexibleHeight => -1f;
    public virtual int layoutPriority => 0;

    Sprite? ValidSprite =>
        spriteReference.Value.Exists() && spriteReference.Value.texture.Exists() ? spriteReference.Value : null;

    private protected override bool ShowsTextureOnce => ValidSprite is not null;

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        if (spriteReference.IsUnavailable)
            return;
        Sprite? sprite = ValidSprite;
        Rect area = rectTransform.rect;
        Rect uv = sprite is null ? new(0f, 0f, 1f, 1f) : sprite.uvRect;
        if (preserveAspect && sprite is not null && type is ImageType.Simple or ImageType.Filled)
            area = FitAspectRatio(sprite.rect.size, area);
        if (type == ImageType.Filled)
            ImageFill.Add(vh, area, uv, color, fillMethod, fillAmount, fillOrigin, fillClockwise);
        else if (sprite is null || type == ImageType.Simple)
            vh.AddRectangle(area, uv, color);
        else
            SlicedImageMesh.Add(vh, sprite, GetUnitsPerPixel(sprite), area, uv, color, type == ImageType.Tiled, fillCenter);
    }

    void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        SetVerticesDirty();
    }

    float GetPreferredSize(int axis)
    {
        if (ValidSprite is not { } sprite)
            return -1f;
        Vector4 border = sprite.border;
        float pixels =
            type is ImageType.Sliced or ImageType.Tiled ? (axis == 0 ? border.x + border.z : border.y + border.w)
            : axis == 0 ? sprite.rect.width
            : sprite.rect.height;
        return pixels * GetUnitsPerPixel(sprite);
    }

    static float GetUnitsPerPixel(Sprite sprite) => DefaultPixelsPerUnit / sprite.pixelsPerUnit;

    /// <summary>
    /// Returns the largest rectangle within an area that has the aspect ratio of a size. It is aligned to the pivot.
    /// </summary>
    Rect FitAspectRatio(Vector2 size, Rect area)
    {
        if (size.x <= 0f || size.y <= 0f)
            return area;
        float scale = MathF.Min(area.width / size.x, area.height / size.y);
        Vector2 freeSpace = area.size - size * scale;
        Vector2 pivot = rectTransform.pivot;
        return new(area.x + freeSpace.x * pivot.x, area.y + freeSpace.y * pivot.y, size.x * scale, size.y * scale);
    }
}
