namespace Engine;

/// <summary>A part of a picture that is shown as a thing of its own: an icon, a frame that stretches, a flat figure.</summary>
[ScriptApi]
public sealed class Sprite : Object
{
    [Stored("rect")]
    Rect part;

    /// <summary>For files, which give it at least a texture.</summary>
    public Sprite() => texture = Texture2D.whiteTexture;

    public Sprite(Texture2D texture, Rect rect, Vector2 pivot, float pixelsPerUnit = 100f, Vector4 border = default)
    {
        if (rect.xMin < 0f || rect.yMin < 0f || rect.xMax > texture.width || rect.yMax > texture.height)
            throw new ArgumentException($"{rect} is no part of {texture}", nameof(rect));
        this.texture = texture;
        part = rect;
        this.pivot = pivot;
        this.pixelsPerUnit = pixelsPerUnit;
        this.border = border;
    }

    [Stored]
    public Texture2D texture { get; private set; }

    /// <summary>The part of the texture, in pixels from its lower left corner; all of it where a file names none.</summary>
    public Rect rect => part.width > 0f ? part : new(0f, 0f, texture.width, texture.height);

    /// <summary>The same as shares of the texture: what vertices bring along.</summary>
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

    /// <summary>The point that lies where the sprite is placed, from (0, 0), its lower left corner, to (1, 1).</summary>
    [Stored]
    public Vector2 pivot { get; private set; } = new(0.5f, 0.5f);

    /// <summary>How many pixels are one unit long at the sprite's own size.</summary>
    [Stored]
    public float pixelsPerUnit { get; private set; } = 100f;

    /// <summary>The pixels at the left, bottom, right and top that keep their size when the sprite is stretched.</summary>
    [Stored]
    public Vector4 border { get; private set; }
}
