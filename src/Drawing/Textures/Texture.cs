using Engine.Rendering;

namespace Engine;

/// <summary>
/// The base class for images that shaders read. Row 0 is the bottom row. Filter and wrap mode can change at any time.
/// </summary>
[ScriptApi]
public abstract class Texture : NativeObject
{
    uint sampler;
    uint compareSampler;
    uint edgeSampler;

    public int width { get; private protected set; }
    public int height { get; private protected set; }
    public TextureDimension dimension { get; private protected set; } = TextureDimension.Tex2D;
    public GraphicsFormat graphicsFormat { get; private protected set; }
    public int mipmapCount { get; private protected set; } = 1;

    public FilterMode filterMode
    {
        get;
        set => SetSamplerProperty(ref field, value);
    } = FilterMode.Bilinear;

    public TextureWrapMode wrapMode
    {
        get;
        set => SetSamplerProperty(ref field, value);
    }

    public int anisoLevel
    {
        get;
        set => SetSamplerProperty(ref field, value);
    } = 1;

    public float mipMapBias
    {
        get;
        set => SetSamplerProperty(ref field, value);
    }

    /// <summary>
    /// Gets a number that increases whenever the texture is uploaded, copied to or rendered to, so that copies can be updated.
    /// </summary>
    public uint updateCount { get; private protected set; }

    public Vector2 texelSize => new(1f / width, 1f / height);

    public void IncrementUpdateCount() => updateCount++;

    /// <summary>Gets the OpenGL texture, or 0 if it has not been created yet.</summary>
    internal uint Handle { get; private protected set; }

    /// <summary>
    /// Gets or sets the number of the last shader run that wrote to the texture. See <see cref="ShaderWrites"/>.
    /// </summary>
    internal long LastShaderWrite { get; set; }

    /// <summary>Returns the OpenGL texture after creating and updating it, so that the next command can read it.</summary>
    internal abstract uint Use();

    /// <summary>Gets the format that shaders read.</summary>
    internal virtual GraphicsFormat SampledFormat => graphicsFormat;

    internal TextureSignature Signature =>
        new(dimension, SampledFormat, mipmapCount > 1, !int.IsPow2(width), !int.IsPow2(height));

    /// <summary>
    /// Gets a number that is equal for textures with the same format, mip and size properties. Comparing it is faster than
    /// comparing <see cref="Signature"/>.
    /// </summary>
    internal uint SignatureBits =>
        (uint)SampledFormat << 3 | (mipmapCount > 1 ? 4u : 0u) | (int.IsPow2(width) ? 2u : 0u) | (int.IsPow2(height) ? 1u : 0u);

    internal uint Sampler => sampler != 0 ? sampler : sampler = GetSamplerSettings(compare: false).Sampler;

    /// <summary>Gets the sampler for shaders that compare with the stored depth.</summary>
    internal uint CompareSampler =>
        compareSampler != 0 ? compareSampler : compareSampler = GetSamplerSettings(compare: true).Sampler;

    /// <summary>Gets the sampler that clamps the texture at its edges.</summary>
    internal uint EdgeSampler =>
        edgeSampler != 0
            ? edgeSampler
            : edgeSampler = (GetSamplerSettings(compare: false) with { Wrap = TextureWrapMode.Clamp }).Sampler;

    /// <summary>
    /// Gets the filter mode, or <see cref="FilterMode.Point"/> for integer textures: with another mode, shaders would read 0.
    /// </summary>
    FilterMode SupportedFilter => FormatInfo.Get(SampledFormat).Class == FormatClass.Integer ? FilterMode.Point : filterMode;

    SamplerSettings GetSamplerSettings(bool compare) =>
        new(SupportedFilter, mipmapCount > 1, wrapMode, anisoLevel, mipMapBias, compare);

    void SetSamplerProperty<T>(ref T field, T value)
    {
        field = value;
        sampler = compareSampler = edgeSampler = 0;
        DrawState.Invalidate();
    }

    protected override void FreeNative()
    {
        if (Handle != 0)
            Framebuffers.DeleteTexture(Handle);
        Handle = 0;
    }
}
