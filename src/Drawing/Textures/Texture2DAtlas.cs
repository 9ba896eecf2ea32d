namespace Engine.Rendering;

/// <summary>
/// Combines several textures in one, so that a shader can select between them. A texture keeps its position until the atlas is
/// reset. Cubemaps are stored in an octahedral projection.
/// </summary>
/// <remarks>The result rectangles contain the scale (x, y) and offset (z, w) of texture coordinates.</remarks>
public sealed class Texture2DAtlas
{
    readonly record struct Entry(Vector4 Rectangle, RectInt Place, uint UpdateCount);

    static readonly int source = Shader.PropertyToID("_Source");
    static readonly int sourceCube = Shader.PropertyToID("_SourceCube");
    static readonly int part = Shader.PropertyToID("_Part");
    static readonly int level = Shader.PropertyToID("_Level");
    static readonly int onlyChannel = Shader.PropertyToID("_OnlyChannel");

    readonly Dictionary<int, Entry> entries = [];
    readonly MaterialPropertyBlock values = new();
    readonly bool powerOfTwo;
    readonly int border;
    AtlasNode space;
    Material? copy;

    /// <param name="powerOfTwo">
    /// Whether to round sizes up to powers of two, which separates the mip levels of adjacent textures.
    /// </param>
    /// <param name="mipPadding">
    /// The number of mip levels that must not contain texels of adjacent textures. It requires a border around each texture.
    /// </param>
    public Texture2DAtlas(
        int width,
        int height,
        GraphicsFormat format,
        FilterMode filter = FilterMode.Bilinear,
        bool powerOfTwo = false,
        string name = "",
        bool mips = false,
        int mipPadding = 0
    )
    {
        this.powerOfTwo = powerOfTwo;
        border = mipPadding > 0 ? 2 << mipPadding : 0;
        space = new(0, 0, width, height);
        Texture = new(new RenderTextureDescription(width, height, format, 0) { useMipMap = mips })
        {
            name = name,
            filterMode = filter,
        };
        Texture.Clear(Color.clear);
    }

    public RenderTexture Texture { get; }

    public bool Find(Texture texture, out Vector4 rectangle)
    {
        bool found = entries.TryGetValue(texture.GetInstanceID(), out Entry entry);
        rectangle = entry.Rectangle;
        return found;
    }

    /// <summary>
    /// Allocates space for a texture and draws it there, scaled to the size. Returns false if the atlas is full.
    /// </summary>
    public bool Add(CommandBuffer commands, Texture texture, int width, int height, out Vector4 rectangle)
    {
        rectangle = default;
        if (powerOfTwo)
        {
            width = Mathf.NextPowerOfTwo(width);
            height = Mathf.NextPowerOfTwo(height);
        }
        if (space.Take(width, height) is not var (x, y))
            return false;
        rectangle = new(
            (float)width / Texture.width,
            (float)height / Texture.height,
            (float)x / Texture.width,
            (float)y / Texture.height
        );
        Draw(commands, texture, new(rectangle, new(x, y, width, height), texture.updateCount));
        return true;
    }

    /// <summary>Draws a texture again if it has changed.</summary>
    public void Refresh(CommandBuffer commands, Texture texture)
    {
        if (entries.TryGetValue(texture.GetInstanceID(), out Entry entry) && entry.UpdateCount != texture.updateCount)
            Draw(commands, texture, entry with { UpdateCount = texture.updateCount });
    }

    /// <summary>Removes all textures.</summary>
    public void Reset()
    {
        space = new(0, 0, Texture.width, Texture.height);
        entries.Clear();
    }

    public void Release()
    {
        Object.Destroy(Texture);
        Object.Destroy(copy);
    }

    void Draw(CommandBuffer commands, Texture texture, Entry entry)
    {
        // Nothing is drawn in a warm-up run, so make the texture look outdated to the next frame.
        entries[texture.GetInstanceID()] = FirstDraws.IsRehearsal ? entry with { UpdateCount = entry.UpdateCount - 1 } : entry;
        copy ??= new(Shader.Find("Atlas") ?? throw new InvalidOperationException("Shader \"Atlas\" is missing."));
        bool isCube = texture.dimension == TextureDimension.Cube;
        var (x, y, width, height) = (entry.Place.x, entry.Place.y, entry.Place.width, entry.Place.height);
        values.SetTexture(isCube ? sourceCube : source, texture);
        // Copy a single channel to all colors, so that such textures are gray instead of red or black.
        values.SetInt(onlyChannel, texture.graphicsFormat.OnlyChannel());
        // The border contains what the texture's wrap mode shows beyond its edges.
        float besides = border / (width - (float)border),
            above = border / (height - (float)border);
        values.SetVector(part, new(1f + besides, 1f + above, -besides / 2f, -above / 2f));
        float shrunk = MathF.Log2(Math.Max((float)texture.width / width, (float)texture.height / height));
        for (int mip = 0; mip < Texture.mipmapCount && (width >> mip > 0 || height >> mip > 0); mip++)
        {
            values.SetFloat(level, MathF.Max(shrunk + mip, 0f));
            commands.SetRenderTarget(new RenderTargetId(Texture, mip));
            commands.SetViewport(new(x >> mip, y >> mip, Math.Max(width >> mip, 1), Math.Max(height >> mip, 1)));
            commands.DrawProcedural(Matrix4x4.identity, copy, isCube ? 1 : 0, MeshTopology.Triangles, 3, 1, values);
        }
    }
}
