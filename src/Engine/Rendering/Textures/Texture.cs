namespace Engine;

/// <summary>
/// An image that shaders read. Row 0 is the bottom row. Filtering and wrapping can change at any time; size and format
/// belong to the texture for life.
/// </summary>
public abstract class Texture : NativeObject
{
    public virtual int width { get; private protected set; }
    public virtual int height { get; private protected set; }
    public TextureDimension dimension { get; private protected set; } = TextureDimension.Tex2D;
    public GraphicsFormat graphicsFormat { get; private protected set; }
    public int mipmapCount { get; private protected set; } = 1;

    public FilterMode filterMode { get; set; } = FilterMode.Bilinear;
    public TextureWrapMode wrapMode { get; set; }
    public int anisoLevel { get; set; } = 1;
    public float mipMapBias { get; set; }

    /// <summary>Grows with every change of the content, so that copies can tell when they are stale.</summary>
    public uint updateCount { get; private protected set; }

    public Vector2 texelSize => new(1f / width, 1f / height);

    public void IncrementUpdateCount() => updateCount++;

    protected override void FreeNative() => throw new NotImplementedException();
}
