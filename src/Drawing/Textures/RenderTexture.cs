using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// A texture that cameras and draws can render to. It has a color buffer, a depth buffer or both. Shaders read the color, or the
/// depth if there is no color. The content is kept until it is overwritten or the texture is released.
/// </summary>
[ScriptApi]
public sealed class RenderTexture : Texture
{
    uint depthHandle;

    // The multisampled textures for rendering. They are resolved to the plain textures before these are read.
    uint multisampledColor;
    uint multisampledDepth;
    bool needsResolve;
    bool needsMips;

    public RenderTexture(in RenderTextureDescription description)
    {
        RenderTextureDescription d = description;
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(d.width);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(d.height);
        if (FormatInfo.Get(d.graphicsFormat).HasDepth)
        {
            DepthFormat = d.graphicsFormat;
            d.graphicsFormat = GraphicsFormat.None;
        }
        else
            DepthFormat = GetDepthFormat(d.depthBufferBits);
        if (d.graphicsFormat == GraphicsFormat.None && DepthFormat == GraphicsFormat.None)
            throw new ArgumentException("A render texture needs a color format or depth bits.", nameof(description));
        d.volumeDepth = Math.Max(d.volumeDepth, 1);
        d.msaaSamples = Math.Clamp(d.msaaSamples, 1, DeviceLimits.MaxSamples);
        d.dimension = d.dimension == TextureDimension.None ? TextureDimension.Tex2D : d.dimension;
        int fullMipCount = TextureStorage.GetFullMipCount(d.width, d.height);
        d.mipCount =
            d.mipCount > 0 && !(d.mipCount == 1 && d.useMipMap) ? Math.Min(d.mipCount, fullMipCount)
            : d.useMipMap ? fullMipCount
            : 1;
        this.description = d;

        (width, height) = (d.width, d.height);
        dimension = d.dimension;
        graphicsFormat = d.graphicsFormat;
        mipmapCount = d.mipCount;
        wrapMode = TextureWrapMode.Clamp;
    }

    public RenderTexture(int width, int height, int depth, RenderTextureFormat format = RenderTextureFormat.Default)
        : this(new RenderTextureDescription(width, height, format, depth)) { }

    public RenderTexture(int width, int height, int depth, GraphicsFormat format)
        : this(new RenderTextureDescription(width, height, format, depth)) { }

    /// <summary>Gets or sets the texture that <see cref="Texture2D.ReadPixels"/> reads, or null for the screen.</summary>
    public static RenderTexture? active { get; set; }

    /// <summary>Gets the settings of the texture, including the default values.</summary>
    public RenderTextureDescription description { get; }

    /// <summary>Gets the requested number of depth bits. It can be 0 if the texture itself has a depth format.</summary>
    public int depth => description.depthBufferBits;
    public int volumeDepth => description.volumeDepth;
    public bool enableRandomWrite => description.enableRandomWrite;
    public bool useMipMap => description.useMipMap;
    public bool autoGenerateMips => description.autoGenerateMips;

    /// <summary>
    /// Gets or sets the description with which the texture was requested from the pool, or null if it is not in use as a
    /// temporary texture.
    /// </summary>
    internal RenderTextureDescription? PoolKey { get; set; }

    internal GraphicsFormat DepthFormat { get; }

    /// <summary>Gets the color format, or the depth format if there is no color.</summary>
    internal override GraphicsFormat SampledFormat => graphicsFormat == GraphicsFormat.None ? DepthFormat : graphicsFormat;

    /// <summary>
    /// Creates the texture on the GPU immediately instead of on first use. Returns false if the GPU does not support the format.
    /// </summary>
    public bool Create()
    {
        if (IsCreated())
            return true;
        if (!DeviceInfo.SupportsFormat(SampledFormat, FormatUsage.Render))
            return false;
        CreateTextures();
        return true;
    }

    public bool IsCreated() => Handle != 0;

    /// <summary>Releases the GPU memory. The next use creates the texture again with undefined content.</summary>
    public void Release() => FreeNative();

    /// <summary>Generates the smaller mip levels from the largest level.</summary>
    public void GenerateMips() => MipGenerator.GenerateMips(this);

    /// <summary>
    /// Returns a texture from the pool, with undefined content. The caller must return it with <see cref="ReleaseTemporary"/>.
    /// </summary>
    public static RenderTexture GetTemporary(in RenderTextureDescription description) => RenderTexturePool.Get(description);

    public static RenderTexture GetTemporary(
        int width,
        int height,
        int depth = 0,
        RenderTextureFormat format = RenderTextureFormat.Default
    ) => GetTemporary(new RenderTextureDescription(width, height, format, depth));

    public static void ReleaseTemporary(RenderTexture? texture) => RenderTexturePool.Release(texture);

    internal override uint Use()
    {
        if (Handle == 0)
            CreateTextures();
        ShaderWrites.AddBarrierAfter(LastShaderWrite);
        if (needsResolve)
            Resolve();
        if (needsMips)
        {
            needsMips = RenderTargets.IsBound(this);
            MipGenerator.GenerateWithDriver(Handle);
        }
        return Handle;
    }

    /// <summary>Gets or sets whether the texture was rendered to since this property was last set to false.</summary>
    internal bool WasDrawn { get; set; }

    /// <summary>Prepares the texture for rendering and returns the OpenGL texture to attach.</summary>
    internal uint BeginDrawing(bool asDepth)
    {
        if (Handle == 0)
            CreateTextures();
        ShaderWrites.AddBarrierAfter(LastShaderWrite);
        updateCount++;
        MarkDrawn();
        if (description.msaaSamples > 1)
            return asDepth ? multisampledDepth : multisampledColor;
        return asDepth && graphicsFormat != GraphicsFormat.None ? depthHandle : Handle;
    }

    /// <summary>
    /// Marks the content as changed by rendering, so that it is resolved and the mip levels are generated before the next use.
    /// </summary>
    internal void MarkDrawn()
    {
        WasDrawn = true;
        needsResolve = description.msaaSamples > 1;
        MarkWritten();
    }

    /// <summary>Marks the largest mip level as changed, so that the smaller levels are generated before the next use.</summary>
    internal void MarkWritten() => needsMips = description.autoGenerateMips && mipmapCount > 1;

    /// <summary>
    /// Clears the texture that shaders read, including all mip levels, without binding it. Integer textures are set to 0, depth
    /// textures to the maximum depth.
    /// </summary>
    internal unsafe void Clear(Color color)
    {
        Use();
        for (int mip = 0; mip < mipmapCount; mip++)
        {
            float far = 1f;
            if (graphicsFormat == GraphicsFormat.None)
                Device.Gl.ClearTexImage(Handle, mip, PixelFormat.DepthComponent, PixelType.Float, &far);
            else if (FormatInfo.Get(graphicsFormat).Class == FormatClass.Integer)
                Device.Gl.ClearTexImage(Handle, mip, PixelFormat.RgbaInteger, PixelType.UnsignedByte, null);
            else
                Device.Gl.ClearTexImage(Handle, mip, PixelFormat.Rgba, PixelType.Float, &color);
        }
    }

    protected override void FreeNative()
    {
        base.FreeNative();
        foreach (uint handle in (ReadOnlySpan<uint>)[depthHandle, multisampledColor, multisampledDepth])
            if (handle != 0)
                Framebuffers.DeleteTexture(handle);
        depthHandle = multisampledColor = multisampledDepth = 0;
        needsResolve = needsMips = false;
    }

    void CreateTextures()
    {
        if (!this.Exists())
            throw new InvalidOperationException($"{this} was used after it was destroyed.");
        RenderTextureDescription d = description;
        int slices = d.dimension switch
        {
            TextureDimension.Cube => 6,
            TextureDimension.CubeArray => d.volumeDepth * 6,
            _ => d.volumeDepth,
        };
        Handle = TextureStorage.Create(d.dimension, SampledFormat, d.width, d.height, slices, d.mipCount);
        if (graphicsFormat != GraphicsFormat.None && DepthFormat != GraphicsFormat.None)
            depthHandle = TextureStorage.Create(d.dimension, DepthFormat, d.width, d.height, slices, 1);
        if (d.msaaSamples <= 1)
            return;
        if (graphicsFormat != GraphicsFormat.None)
            multisampledColor = TextureStorage.Create(d.dimension, graphicsFormat, d.width, d.height, 1, 1, d.msaaSamples);
        if (DepthFormat != GraphicsFormat.None)
            multisampledDepth = TextureStorage.Create(d.dimension, DepthFormat, d.width, d.height, 1, 1, d.msaaSamples);
    }

    void Resolve()
    {
        needsResolve = RenderTargets.IsBound(this);
        bool hasColor = graphicsFormat != GraphicsFormat.None;
        Framebuffers.Copy(
            hasColor ? multisampledColor : multisampledDepth,
            Handle,
            width,
            height,
            hasColor ? default : DepthFormat
        );
    }

    internal static GraphicsFormat GetDepthFormat(int depthBits) =>
        depthBits switch
        {
            <= 0 => GraphicsFormat.None,
            <= 16 => GraphicsFormat.D16_UNorm,
            <= 24 => GraphicsFormat.D24_UNorm_S8_UInt,
            _ => GraphicsFormat.D32_SFloat_S8_UInt,
        };
}
