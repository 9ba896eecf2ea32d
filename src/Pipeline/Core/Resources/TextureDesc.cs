using Engine;

namespace NimbraRenderer;

/// <summary>
/// The description of a texture in the render graph. With depth bits and no color format, the result is a depth texture. To
/// create a texture that follows the camera's size, start with <c>GetDescription</c> or <c>GetDepthDescription</c> of the graph.
/// </summary>
public struct TextureDesc(int width, int height)
{
    public int width = width;
    public int height = height;

    /// <summary>The depth of a 3D texture, or the number of slices of a texture array.</summary>
    public int slices = 1;

    /// <summary>The factors for the width and height.</summary>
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

    /// <summary>
    /// Whether the texture is a shadow map: a 16-bit depth texture with comparison sampling. Only the width, height, filter
    /// mode and wrap mode apply to it; all other fields are ignored.
    /// </summary>
    public bool isShadowMap;
    public int anisoLevel;
    public float mipMapBias;
    public int msaaSamples = 1;
    public bool bindTextureMS;
    public bool useDynamicScale;
    public RenderTextureMemoryless memoryless;

    /// <summary>Whether the texture can stay in tile memory. The graph sets this value.</summary>
    public bool memorylessEnable;

    /// <summary>Returns the description for the engine, with the scaled size.</summary>
    public readonly RenderTextureDescription GetDescriptor()
    {
        if (isShadowMap)
            return new(width, height, RenderTextureFormat.Shadowmap, 16);
        var (w, h) = (ToPixels(scale.x * width), ToPixels(scale.y * height));
        if (colorFormat == GraphicsFormat.None && depthBufferBits != DepthBits.None)
            return new(w, h, GraphicsFormat.None, (int)depthBufferBits)
            {
                msaaSamples = msaaSamples,
                memoryless = GetMemoryless(RenderTextureMemoryless.Depth),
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
            memoryless = GetMemoryless(RenderTextureMemoryless.Color),
        };
    }

    // Treats invalid sizes (NaN, infinite or too large) as one pixel.
    static int ToPixels(float size) => size is >= 1f and < int.MaxValue ? (int)size : 1;

    readonly RenderTextureMemoryless GetMemoryless(RenderTextureMemoryless mode) =>
        memorylessEnable ? mode : RenderTextureMemoryless.None;
}
