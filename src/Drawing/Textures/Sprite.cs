namespace Engine;

/// <summary>A region of a texture that is displayed as a separate image, such as an icon or a stretchable frame.</summary>
[ScriptApi]
public sealed class Sprite : Object
{
    [Stored("rect")]
    Rect region;

    /// <summary>Creates a sprite with a white texture. Loading a sprite from a file then replaces its values.</summary>
    public Sprite() => texture = Texture2D.whiteTexture;

    public Sprite(Texture2D texture, Rect rect, Vector2 pivot, float pixelsPerUnit = 100f, Vector4 border = default)
    {
        if (rect.xMin < 0f || rect.yMin < 0f || rect.xMax > texture.width || rect.yMax > texture.height)
            throw new ArgumentException($"The rectangle {rect} exceeds the size of {texture}.", nameof(rect));
        this.texture = texture;
        region = rect;
        this.pivot = pivot;
        this.pixelsPerUnit = pixelsPerUnit;
        this.border = border;
    }

    [Stored]
    public Texture2D texture { get; private set; }

    /// <summary>
    /// Gets the region of the texture in pixels, measured from the lower left corner. The default is the whole texture.
    /// </summary>
    public Rect rect => region.width > 0f ? region : new(0f, 0f, texture.width, texture.height);

    /// <summary>Gets the region of the texture in texture coordinates from 0 to 1.</summary>
    [NoVAzaviz]
    public Rect uvRect
    {
        get
        {
            Rect r = rect;
            float width = texture.width,
                height = texture.height;
            return new(r.x / width, r.y / height, r.width / width, r.height / height);
        }
    }

    /// <summary>
    /// Gets the point of the sprite that is at the object's position, from (0, 0) for the lower left corner to (1, 1).
    /// </summary>
    [Stored]
    public Vector2 pivot { get; private set; } = new(0.5f, 0.5f);

    /// <summary>Gets the number of pixels per world unit.</summary>
    [Stored]
    public float pixelsPerUnit { get; private set; } = 100f;

    /// <summary>
    /// Gets the widths of the left, bottom, right and top borders in pixels. They keep their size when the sprite is stretched.
    /// </summary>
    [Stored]
    public Vector4 border { get; private set; }
}
