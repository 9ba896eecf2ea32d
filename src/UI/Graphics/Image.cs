namespace Engine.UI;

/// <summary>How an image fills its rectangle.</summary>
[ScriptApi]
public enum ImageType
{
    /// <summary>Stretched as a whole.</summary>
    Simple = 0,

    /// <summary>The corners keep their size, the edges stretch along their length, the middle in both directions.</summary>
    Sliced = 1,

    /// <summary>As sliced, but what would stretch repeats.</summary>
    Tiled = 2,

    /// <summary>Only a part of it is seen, as of a bar or a dial.</summary>
    Filled = 3,
}

/// <summary>The way in which a filled image grows.</summary>
[ScriptApi]
public enum FillMethod
{
    Horizontal = 0,
    Vertical = 1,

    /// <summary>Around the middle.</summary>
    Radial = 2,
}

/// <summary>Shows a sprite, or a plain area while it has none.</summary>
[ScriptApi]
public class Image : MaskableGraphic, ILayoutElement
{
    /// <summary>Sprites with so many pixels in a unit are as large on the canvas as they are in pixels.</summary>
    const float UsualPixelsPerUnit = 100f;

    [Stored("sprite")]
    SpritePicture picture;

    public Sprite? sprite
    {
        get => picture.Value;
        set
        {
            TellOfPicture();
            if (picture.Value == value && !picture.IsMissing)
                return;
            picture = new(value);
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

    /// <summary>A simple or filled image keeps the proportions of its sprite, within the rectangle.</summary>
    [Stored]
    public bool preserveAspect
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>A sliced or tiled image has a middle and not only a frame.</summary>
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

    /// <summary>How much of a filled image is seen, 0 to 1.</summary>
    [Stored]
    public float fillAmount
    {
        get;
        set => Set(ref field, Mathf.Clamp01(value));
    } = 1f;

    /// <summary>
    /// Where a filled image begins: at the left (0) or right (1), at the bottom (0) or top (1); around the middle at the bottom (0), right
    /// (1), top (2) or left (3).
    /// </summary>
    [Stored]
    public int fillOrigin
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>The direction in which it grows around the middle.</summary>
    [Stored]
    public bool fillClockwise
    {
        get;
        set => Set(ref field, value);
    } = true;

    public override Texture? mainTexture =>
        picture.IsLost ? null
        : Shown is { } sprite ? sprite.texture
        : Texture2D.whiteTexture;

    /// <summary>The size of the sprite, or that of its frame where the rest stretches; -1 for a plain area.</summary>
    public virtual float preferredWidth => PreferredSize(0);

    public virtual float preferredHeight => PreferredSize(1);

    public virtual float minWidth => -1f;
    public virtual float minHeight => -1f;
    public virtual float flexibleWidth => -1f;
    public virtual float flexibleHeight => -1f;
    public virtual int layoutPriority => 0;

    Sprite? Shown => picture.Value.Exists() && picture.Value.texture.Exists() ? picture.Value : null;

    private protected override bool ShowsTextureOnce => Shown is not null;

    protected override void OnPopulateMesh(MeshBuilder vh)
    {
        if (picture.IsLost)
            return;
        Sprite? sprite = Shown;
        Rect area = rectTransform.rect;
        Rect uv = sprite is null ? new(0f, 0f, 1f, 1f) : sprite.uvRect;
        if (preserveAspect && sprite is not null && type is ImageType.Simple or ImageType.Filled)
            area = WithShapeOf(sprite.rect.size, area);
        if (type == ImageType.Filled)
            ImageFill.Add(vh, area, uv, color, fillMethod, fillAmount, fillOrigin, fillClockwise);
        else if (sprite is null || type == ImageType.Simple)
            vh.AddRectangle(area, uv, color);
        else
            ImageStrips.Add(vh, sprite, UnitsPerPixel(sprite), area, uv, color, type == ImageType.Tiled, fillCenter);
    }

    void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        SetVerticesDirty();
    }

    float PreferredSize(int axis)
    {
        if (Shown is not { } sprite)
            return -1f;
        Vector4 border = sprite.border;
        float pixels =
            type is ImageType.Sliced or ImageType.Tiled ? (axis == 0 ? border.x + border.z : border.y + border.w)
            : axis == 0 ? sprite.rect.width
            : sprite.rect.height;
        return pixels * UnitsPerPixel(sprite);
    }

    static float UnitsPerPixel(Sprite sprite) => UsualPixelsPerUnit / sprite.pixelsPerUnit;

    /// <summary>The largest area of the same shape inside of another one, on the side of the pivot.</summary>
    Rect WithShapeOf(Vector2 size, Rect area)
    {
        if (size.x <= 0f || size.y <= 0f)
            return area;
        float scale = MathF.Min(area.width / size.x, area.height / size.y);
        Vector2 left = area.size - size * scale;
        Vector2 pivot = rectTransform.pivot;
        return new(area.x + left.x * pivot.x, area.y + left.y * pivot.y, size.x * scale, size.y * scale);
    }
}
