namespace Engine.Rendering;

/// <summary>
/// Combines several textures in one, so that a shader can select between them. A texture keeps its position until the atlas is
/// reset. Cubemaps are stored in an octahedral projection.
/// </summary>
/// <remarks>The result rectangles contain the scale (x, y) and offset (z, w) of texture coordinates.</remarks>
public sealed class Texture2DAtlas
{
    readonly record struct Entry(Vector4 Rectangle, RectInt Region, uint UpdateCount);

    static readonly int source = Shader.PropertyToID("_Source");
    static readonly int sourceCubemap = Shader.PropertyToID("_SourceCube");
    static readonly int sourceRegion = Shader.PropertyToID("_Part");
    static readonly int level = Shader.PropertyToID("_Level");
    static readonly int onlyChannel = Shader.PropertyToID("_OnlyChannel");

    readonly Dictionary<int, Entry> entries = [];
    readonly MaterialPropertyBlock drawProperties = new();
    readonly bool powerOfTwo;
    readonly int border;
    AtlasNode freeSpace;
    Material? copyMaterial;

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
        freeSpace = new(0, 0, width, height);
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
        bool isFound = entries.TryGetValue(texture.GetInstanceID(), out Entry entry);
        rectangle = entry.Rectangle;
        return isFound;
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
        if (freeSpace.Allocate(width, height) is not var (x, y))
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
        freeSpace = new(0, 0, Texture.width, Texture.height);
        entries.Clear();
    }

    public void Release()
    {
        Object.Destroy(Texture);
        Object.Destroy(copyMaterial);
    }

    void Draw(CommandBuffer commands, Texture texture, Entry entry)
    {
        // Nothing is drawn in a warm-up run, so make the texture look outdated to the next frame.
        entries[texture.GetInstanceID()] = DriverWarmUp.IsWarmUpRun ? entry with { UpdateCount = entry.UpdateCount - 1 } : entry;
        copyMaterial ??= new(Shader.Find("Atlas") ?? throw new InvalidOperationException("Shader \"Atlas\" is missing."));
        bool isCube = texture.dimension == TextureDimension.Cube;
        var (x, y, width, height) = (entry.Region.x, entry.Region.y, entry.Region.width, entry.Region.height);
        drawProperties.SetTexture(isCube ? sourceCubemap : source, texture);
        // Copy a single channel to all colors, so that such textures are gray instead of red or black.
        drawProperties.SetInt(onlyChannel, texture.graphicsFormat.GetOnlyChannel());
        // The border contains what the texture's wrap mode shows beyond its edges.
        float borderX = border / (width - (float)border),
            borderY = border / (height - (float)border);
        drawProperties.SetVector(sourceRegion, new(1f + borderX, 1f + borderY, -borderX / 2f, -borderY / 2f));
        float sourceLevel = MathF.Log2(Math.Max((float)texture.width / width, (float)texture.height / height));
        for (int mip = 0; mip < Texture.mipmapCount && (width >> mip > 0 || height >> mip > 0); mip++)
        {
            drawProperties.SetFloat(level, MathF.Max(sourceLevel + mip, 0f));
            commands.SetRenderTarget(new RenderTargetId(Texture, mip));
            commands.SetViewport(new(x >> mip, y >> mip, Math.Max(width >> mip, 1), Math.Max(height >> mip, 1)));
            commands.DrawProcedural(
                Matrix4x4.identity,
                copyMaterial,
                isCube ? 1 : 0,
                MeshTopology.Triangles,
                3,
                1,
                drawProperties
            );
        }
    }
}
