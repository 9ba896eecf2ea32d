using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// A texture that is drawn to. It has a colour part, a depth part, or both; sampled as a texture it gives its colour, or
/// its depth when it has no colour. Its content lasts until it is overwritten or released.
/// </summary>
[ScriptApi]
public sealed class RenderTexture : Texture
{
    uint depthHandle;

    // What multisampled drawing goes to; reading needs it merged into the plain textures first.
    uint manyColors;
    uint manyDepths;
    bool unresolved;
    bool mipsStale;

    public RenderTexture(in RenderTextureDescription description)
    {
        RenderTextureDescription d = description;
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(d.width);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(d.height);
        if (FormatInfo.Of(d.graphicsFormat).HasDepth)
        {
            DepthFormat = d.graphicsFormat;
            d.graphicsFormat = GraphicsFormat.None;
        }
        else
            DepthFormat = DepthFormatOf(d.depthBufferBits);
        if (d.graphicsFormat == GraphicsFormat.None && DepthFormat == GraphicsFormat.None)
            throw new ArgumentException("a render texture needs a colour format or depth bits", nameof(description));
        d.volumeDepth = Math.Max(d.volumeDepth, 1);
        d.msaaSamples = Math.Clamp(d.msaaSamples, 1, DeviceLimits.MaxSamples);
        d.dimension = d.dimension == TextureDimension.None ? TextureDimension.Tex2D : d.dimension;
        int full = TextureStorage.FullMipCount(d.width, d.height);
        d.mipCount =
            d.mipCount > 0 && !(d.mipCount == 1 && d.useMipMap) ? Math.Min(d.mipCount, full)
            : d.useMipMap ? full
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

    /// <summary>The target that <see cref="Texture2D.ReadPixels"/> reads; null is the screen.</summary>
    public static RenderTexture? active { get; set; }

    /// <summary>How the texture is made, with the defaults filled in.</summary>
    public RenderTextureDescription description { get; }

    /// <summary>Bits of the depth part, 0 without one.</summary>
    public int depth => description.depthBufferBits;
    public int volumeDepth => description.volumeDepth;
    public bool enableRandomWrite => description.enableRandomWrite;
    public bool useMipMap => description.useMipMap;
    public bool autoGenerateMips => description.autoGenerateMips;

    /// <summary>What the texture was asked for by, while it is taken from the pool.</summary>
    internal RenderTextureDescription? PoolKey { get; set; }

    internal GraphicsFormat DepthFormat { get; }

    /// <summary>The colour, or the depth of a texture without colour.</summary>
    internal override GraphicsFormat SampledFormat => graphicsFormat == GraphicsFormat.None ? DepthFormat : graphicsFormat;

    /// <summary>Makes the texture on the device now instead of at its first use; false when the device can't.</summary>
    public bool Create()
    {
        if (IsCreated())
            return true;
        if (!DeviceInfo.SupportsFormat(SampledFormat, FormatUsage.Render))
            return false;
        Make();
        return true;
    }

    public bool IsCreated() => Handle != 0;

    /// <summary>Gives back the memory; the next use makes the texture anew with undefined content.</summary>
    public void Release() => FreeNative();

    /// <summary>Fills the smaller levels from the largest one.</summary>
    public void GenerateMips() => TextureLevels.Fill(this);

    /// <summary>A texture from the pool, with undefined content; to be given back by <see cref="ReleaseTemporary"/>.</summary>
    public static RenderTexture GetTemporary(in RenderTextureDescription description) => RenderTexturePool.Take(description);

    public static RenderTexture GetTemporary(
        int width,
        int height,
        int depth = 0,
        RenderTextureFormat format = RenderTextureFormat.Default
    ) => GetTemporary(new RenderTextureDescription(width, height, format, depth));

    public static void ReleaseTemporary(RenderTexture? texture) => RenderTexturePool.Give(texture);

    internal override uint Use()
    {
        if (Handle == 0)
            Make();
        ShaderWrites.Settle(ShaderWrite);
        if (unresolved)
            Resolve();
        if (mipsStale)
        {
            mipsStale = RenderTargets.IsBound(this);
            TextureLevels.Generate(Handle);
        }
        return Handle;
    }

    /// <summary>Somebody has drawn to it since this was last set to false.</summary>
    internal bool IsDrawn { get; set; }

    /// <summary>Returns when another thread has read the texture, which must not change until then; null where none does.</summary>
    internal Action? Awaited { get; init; }

    /// <summary>The OpenGL texture to attach for drawing.</summary>
    internal uint BeginDrawing(bool asDepth)
    {
        Awaited?.Invoke();
        if (Handle == 0)
            Make();
        ShaderWrites.Settle(ShaderWrite);
        updateCount++;
        MarkDrawn();
        if (description.msaaSamples > 1)
            return asDepth ? manyDepths : manyColors;
        return asDepth && graphicsFormat != GraphicsFormat.None ? depthHandle : Handle;
    }

    /// <summary>What was drawn is still to be merged and to be brought to the smaller levels.</summary>
    internal void MarkDrawn()
    {
        IsDrawn = true;
        unresolved = description.msaaSamples > 1;
        MarkWritten();
    }

    /// <summary>The largest level has changed otherwise.</summary>
    internal void MarkWritten() => mipsStale = description.autoGenerateMips && mipmapCount > 1;

    /// <summary>Clears what shaders read, all levels at once and without binding anything; integers become 0.</summary>
    internal unsafe void Clear(Color color)
    {
        Awaited?.Invoke();
        Use();
        for (int mip = 0; mip < mipmapCount; mip++)
        {
            float far = 1f;
            if (graphicsFormat == GraphicsFormat.None)
                Device.Gl.ClearTexImage(Handle, mip, PixelFormat.DepthComponent, PixelType.Float, &far);
            else if (FormatInfo.Of(graphicsFormat).Class == FormatClass.Integer)
                Device.Gl.ClearTexImage(Handle, mip, PixelFormat.RgbaInteger, PixelType.UnsignedByte, null);
            else
                Device.Gl.ClearTexImage(Handle, mip, PixelFormat.Rgba, PixelType.Float, &color);
        }
    }

    protected override void FreeNative()
    {
        Awaited?.Invoke();
        base.FreeNative();
        foreach (uint handle in (ReadOnlySpan<uint>)[depthHandle, manyColors, manyDepths])
            if (handle != 0)
                Framebuffers.DeleteTexture(handle);
        depthHandle = manyColors = manyDepths = 0;
        unresolved = mipsStale = false;
    }

    void Make()
    {
        if (!this.Exists())
            throw new InvalidOperationException($"{this} is used after it was destroyed");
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
            manyColors = TextureStorage.Create(d.dimension, graphicsFormat, d.width, d.height, 1, 1, d.msaaSamples);
        if (DepthFormat != GraphicsFormat.None)
            manyDepths = TextureStorage.Create(d.dimension, DepthFormat, d.width, d.height, 1, 1, d.msaaSamples);
    }

    void Resolve()
    {
        unresolved = RenderTargets.IsBound(this);
        bool color = graphicsFormat != GraphicsFormat.None;
        Framebuffers.Copy(color ? manyColors : manyDepths, Handle, width, height, color ? default : DepthFormat);
    }

    internal static GraphicsFormat DepthFormatOf(int depthBits) =>
        depthBits switch
        {
            <= 0 => GraphicsFormat.None,
            <= 16 => GraphicsFormat.D16_UNorm,
            <= 24 => GraphicsFormat.D24_UNorm_S8_UInt,
            _ => GraphicsFormat.D32_SFloat_S8_UInt,
        };
}
