namespace Engine;

/// <summary>
/// The settings for creating a render texture. Fields that are 0 or have their default value result in one slice, one sample and
/// one mip level.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public record struct RenderTextureDescription
{
    public int width;
    public int height;

    /// <summary>The color format, or <see cref="GraphicsFormat.None"/> for a texture that only has depth.</summary>
    public GraphicsFormat graphicsFormat;

    /// <summary>The number of depth bits: 0, 8, 16, 24 or 32. 24 and 32 include a stencil buffer.</summary>
    public int depthBufferBits;

    /// <summary>
    /// The depth of a 3D texture, the number of slices of an array, or the number of cubemaps in a cubemap array.
    /// </summary>
    public int volumeDepth;
    public TextureDimension dimension;
    public int msaaSamples;

    /// <summary>The number of mip levels. If <see cref="useMipMap"/> is set, 0 and 1 mean all levels.</summary>
    public int mipCount;
    public bool useMipMap;
    public bool autoGenerateMips;

    /// <summary>This field and those below have no effect. They are kept for code that reads them.</summary>
    public bool enableRandomWrite;
    public bool bindMS;
    public bool useDynamicScale;
    public ShadowSamplingMode shadowSamplingMode;
    public RenderTextureMemoryless memoryless;

    public RenderTextureDescription(int width, int height, GraphicsFormat graphicsFormat, int depthBufferBits)
    {
        this.width = width;
        this.height = height;
        this.graphicsFormat = graphicsFormat;
        this.depthBufferBits = depthBufferBits;
        volumeDepth = 1;
        dimension = TextureDimension.Tex2D;
        msaaSamples = 1;
        mipCount = 1;
    }

    public RenderTextureDescription(
        int width,
        int height,
        RenderTextureFormat format = RenderTextureFormat.Default,
        int depthBufferBits = 0
    )
        : this(width, height, (GraphicsFormat)format, depthBufferBits)
    {
        if (format is RenderTextureFormat.Depth or RenderTextureFormat.Shadowmap && depthBufferBits == 0)
            this.depthBufferBits = 16;
        if (format is RenderTextureFormat.Shadowmap)
            shadowSamplingMode = ShadowSamplingMode.CompareDepths;
    }
}
