using Engine;

namespace NimbraRenderer;

/// <summary>
/// How a texture of the render graph is made. Depth bits without a colour format make a depth texture. Start from the
/// graph's GetDescription or GetDepthDescription for one that follows the camera's size.
/// </summary>
public struct TextureDesc(int width, int height)
{
    public int width = width;
    public int height = height;

    /// <summary>Depth of a 3D texture, slices of an array.</summary>
    public int slices = 1;

    /// <summary>What width and height are multiplied by when the texture is made.</summary>
    public Vector2 scale = Vector2.one;
    public DepthBits depthBufferBits;
    public GraphicsFormat colorFormat;
    public FilterMode filterMode = FilterMode.Bilinear;
    public TextureWrapMode wrapMode = TextureWrapMode.Clamp;
    public TextureDimension dimension = TextureDimension.Tex2D;
    public bool enableRandomWrite;
    public int mipCount = 1;
    public bool useMipMap;
    public bool autoGenerateMips;

    /// <summary>Makes a depth texture of the unscaled size with 16 bits that shaders compare with; nothing else counts then.</summary>
    public bool isShadowMap;
    public int anisoLevel;
    public float mipMapBias;
    public int msaaSamples = 1;
    public bool bindTextureMS;
    public bool useDynamicScale;
    public RenderTextureMemoryless memoryless;

    /// <summary>Set by the graph where the texture need not leave the memory of a tile.</summary>
    public bool memorylessEnable;

    /// <summary>How the engine makes the texture, at its real size.</summary>
    public readonly RenderTextureDescription GetDescriptor()
    {
        if (isShadowMap)
            return new(width, height, RenderTextureFormat.Shadowmap, 16);
        var (w, h) = (Pixels(scale.x * width), Pixels(scale.y * height));
        if (colorFormat == GraphicsFormat.None && depthBufferBits != DepthBits.None)
            return new(w, h, GraphicsFormat.None, (int)depthBufferBits)
            {
                msaaSamples = msaaSamples,
                memoryless = Memoryless(RenderTextureMemoryless.Depth),
            };
        return new(w, h, colorFormat, (int)depthBufferBits)
        {
            msaaSamples = msaaSamples,
            autoGenerateMips = autoGenerateMips,
            mipCount = mipCount,
            volumeDepth = slices,
            dimension = dimension,
            useMipMap = useMipMap,
            enableRandomWrite = enableRandomWrite,
            memoryless = Memoryless(RenderTextureMemoryless.Color),
        };
    }

    // A size that is no number, or beyond all numbers, is one pixel.
    static int Pixels(float size) => size is >= 1f and < int.MaxValue ? (int)size : 1;

    readonly RenderTextureMemoryless Memoryless(RenderTextureMemoryless part) =>
        memorylessEnable ? part : RenderTextureMemoryless.None;
}
