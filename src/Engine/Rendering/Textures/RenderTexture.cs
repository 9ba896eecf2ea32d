namespace Engine;

/// <summary>
/// A texture that is drawn to. It has a colour part, a depth part, or both; sampled as a texture it gives its colour, or
/// its depth when it has no colour. Its content lasts until it is overwritten or released.
/// </summary>
public sealed class RenderTexture : Texture
{
    public RenderTexture(in RenderTextureDescription description) => throw new NotImplementedException();

    public RenderTexture(int width, int height, int depth, RenderTextureFormat format = RenderTextureFormat.Default)
        : this(new RenderTextureDescription(width, height, format, depth)) { }

    public RenderTexture(int width, int height, int depth, GraphicsFormat format)
        : this(new RenderTextureDescription(width, height, format, depth)) { }

    /// <summary>The target that <see cref="Texture2D.ReadPixels"/> reads; null is the camera target.</summary>
    public static RenderTexture? active { get; set; }

    public RenderTextureDescription description => throw new NotImplementedException();

    /// <summary>Bits of the depth part, 0 without one.</summary>
    public int depth => description.depthBufferBits;
    public int volumeDepth => description.volumeDepth;
    public bool enableRandomWrite => description.enableRandomWrite;
    public bool useMipMap => description.useMipMap;
    public bool autoGenerateMips => description.autoGenerateMips;

    /// <summary>Makes the texture on the device now instead of at its first use; false when the device can't.</summary>
    public bool Create() => throw new NotImplementedException();

    public bool IsCreated() => throw new NotImplementedException();

    /// <summary>Gives back the memory; the next use makes the texture anew with undefined content.</summary>
    public void Release() => throw new NotImplementedException();

    public void GenerateMips() => throw new NotImplementedException();

    /// <summary>A texture from the pool, with undefined content; to be given back by <see cref="ReleaseTemporary"/>.</summary>
    public static RenderTexture GetTemporary(in RenderTextureDescription description) => throw new NotImplementedException();

    public static RenderTexture GetTemporary(
        int width,
        int height,
        int depth = 0,
        RenderTextureFormat format = RenderTextureFormat.Default
    ) => GetTemporary(new RenderTextureDescription(width, height, format, depth));

    public static void ReleaseTemporary(RenderTexture? texture) => throw new NotImplementedException();
}
