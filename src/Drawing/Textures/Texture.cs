using Engine.Rendering;

namespace Engine;

/// <summary>
/// An image that shaders read. Row 0 is the bottom row. Filtering and wrapping can change at any time; size and format
/// belong to the texture for life.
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
        set => Sampling(ref field, value);
    } = FilterMode.Bilinear;

    public TextureWrapMode wrapMode
    {
        get;
        set => Sampling(ref field, value);
    }

    public int anisoLevel
    {
        get;
        set => Sampling(ref field, value);
    } = 1;

    public float mipMapBias
    {
        get;
        set => Sampling(ref field, value);
    }

    /// <summary>Grows with every change of the content, so that copies can tell when they are stale.</summary>
    public uint updateCount { get; private protected set; }

    public Vector2 texelSize => new(1f / width, 1f / height);

    public void IncrementUpdateCount() => updateCount++;

    /// <summary>The OpenGL texture, 0 while there is none.</summary>
    internal uint Handle { get; private protected set; }

    /// <summary>The last shader run that wrote into the texture.</summary>
    internal long ShaderWrite { get; set; }

    /// <summary>The OpenGL texture, made and brought up to date, to be read or copied by the next command.</summary>
    internal abstract uint Use();

    /// <summary>What a shader reads.</summary>
    internal virtual GraphicsFormat SampledFormat => graphicsFormat;

    internal TextureForm Form => new(dimension, SampledFormat, mipmapCount > 1, !int.IsPow2(width), !int.IsPow2(height));

    /// <summary>Tells forms apart at less cost.</summary>
    internal uint FormNumber =>
        (uint)SampledFormat << 3 | (mipmapCount > 1 ? 4u : 0u) | (int.IsPow2(width) ? 2u : 0u) | (int.IsPow2(height) ? 1u : 0u);

    internal uint Sampler => sampler != 0 ? sampler : sampler = Settings(compare: false).Sampler;

    /// <summary>For shaders that compare with the stored depth.</summary>
    internal uint CompareSampler => compareSampler != 0 ? compareSampler : compareSampler = Settings(compare: true).Sampler;

    /// <summary>For who shows the texture once, from edge to edge.</summary>
    internal uint EdgeSampler =>
        edgeSampler != 0 ? edgeSampler : edgeSampler = (Settings(compare: false) with { Wrap = TextureWrapMode.Clamp }).Sampler;

    /// <summary>Integers cannot be mixed: a device that is asked to reads 0.</summary>
    FilterMode UsableFilter => FormatInfo.Of(SampledFormat).Class == FormatClass.Integer ? FilterMode.Point : filterMode;

    SamplerSettings Settings(bool compare) => new(UsableFilter, mipmapCount > 1, wrapMode, anisoLevel, mipMapBias, compare);

    void Sampling<T>(ref T field, T value)
    {
        field = value;
        sampler = compareSampler = edgeSampler = 0;
        DrawState.Disturb();
    }

    protected override void FreeNative()
    {
        if (Handle != 0)
            Framebuffers.DeleteTexture(Handle);
        Handle = 0;
    }
}
