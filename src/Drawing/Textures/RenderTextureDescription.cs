namespace Engine;

/// <summary>
/// Everything that decides how a render texture is made. Zero and the default value are legal: the texture then has one
/// slice, one sample and one level.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public record struct RenderTextureDescription
{
    public int width;
    public int height;

    /// <summary>None makes a depth-only texture.</summary>
    public GraphicsFormat graphicsFormat;

    /// <summary>0, 8, 16, 24 or 32; a stencil comes with 24 and 32.</summary>
    public int depthBufferBits;

    /// <summary>Depth of a 3D texture, slices of an array.</summary>
    public int volumeDepth;
    public TextureDimension dimension;
    public int msaaSamples;

    /// <summary>0 with <see cref="useMipMap"/> means the full chain.</summary>
    public int mipCount;
    public bool useMipMap;
    public bool autoGenerateMips;

    /// <summary>This and what follows is carried for those who ask. On this device it changes nothing.</summary>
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
