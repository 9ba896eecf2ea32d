/*
 * Turns a texture's sampling settings into OpenGL sampler objects. The record's value equality
 * makes the settings themselves the cache key, so Sampler creates an object on first use and
 * returns the same handle for equal settings. BlendsMips is shared by all settings and is not part
 * of that key, so changing it rewrites the cached samplers in place, and handles that textures
 * already hold stay valid. Copy keeps its samplers in a second dictionary, which that change does
 * not touch.
 */
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>The sampling settings of a texture. All textures with equal settings share one OpenGL sampler.</summary>
readonly record struct SamplerSettings(
    FilterMode Filter,
    bool HasMips,
    TextureWrapMode Wrap,
    int Anisotropy,
    float Bias,
    bool HasComparison
)
{
    static readonly Dictionary<SamplerSettings, uint> cache = [];
    /// <summary>
    /// The flag is part of the key, so a sampler has at most two copies, one for each value of
    /// BlendsMips. Copy finds the settings by searching the cache for the handle and throws if it
    /// is not there, as with a handle that is itself a copy.
    /// </summary>
    static readonly Dictionary<(uint Original, bool BlendsMips), uint> copies = [];

    /// <summary>
    /// Gets or sets whether <see cref="FilterMode.Trilinear"/> blends mip levels. Otherwise it has the same effect as
    /// <see cref="FilterMode.Bilinear"/>.
    /// </summary>
    public static bool BlendsMips
    {
        get;
        set
        {
            if (value == field)
                return;
            // Must be set before the loop, because SetMinFilter reads the new value.
            field = value;
            foreach (var (settings, sampler) in cache)
                settings.SetMinFilter(sampler);
        }
    } = true;

    public uint Sampler => cache.TryGetValue(this, out uint sampler) ? sampler : cache[this] = Create();

    /// <summary>
    /// Returns a copy of a sampler for other threads. Later changes of <see cref="BlendsMips"/> do not affect it.
    /// </summary>
    public static uint Copy(uint sampler) =>
        copies.TryGetValue((sampler, BlendsMips), out uint copy)
            ? copy
            : copies[(sampler, BlendsMips)] = cache.First(entry => entry.Value == sampler).Key.Create();

    /// <summary>
    /// Makes a new sampler on each call; the callers store the result.
    /// </summary>
    uint Create()
    {
        GL gl = Device.Gl;
        uint sampler = gl.CreateSampler();
        gl.SamplerParameter(
            sampler,
            SamplerParameterI.MagFilter,
            (int)(Filter == FilterMode.Point ? TextureMagFilter.Nearest : TextureMagFilter.Linear)
        );
        SetMinFilter(sampler);
        int wrap = (int)(
            Wrap switch
            {
                TextureWrapMode.Repeat => GLEnum.Repeat,
                TextureWrapMode.Clamp => GLEnum.ClampToEdge,
                TextureWrapMode.Mirror => GLEnum.MirroredRepeat,
                _ => GLEnum.MirrorClampToEdge,
            }
        );
        gl.SamplerParameter(sampler, SamplerParameterI.WrapS, wrap);
        gl.SamplerParameter(sampler, SamplerParameterI.WrapT, wrap);
        gl.SamplerParameter(sampler, SamplerParameterI.WrapR, wrap);
        // The request is capped at the device limit: 16 with a limit of 8 gives 8.
        if (Filter != FilterMode.Point && Anisotropy > 1 && DeviceLimits.MaxAnisotropy > 1)
            gl.SamplerParameter(
                sampler,
                (SamplerParameterF)GLEnum.TextureMaxAnisotropy,
                Math.Min(Anisotropy, DeviceLimits.MaxAnisotropy)
            );
        if (Bias != 0f)
            gl.SamplerParameter(sampler, SamplerParameterF.LodBias, Bias);
        if (HasComparison)
        {
            // Sampling then returns the result of the comparison, which passes if the reference is
            // less than or equal to the stored depth.
            gl.SamplerParameter(sampler, SamplerParameterI.CompareMode, (int)GLEnum.CompareRefToTexture);
            gl.SamplerParameter(sampler, SamplerParameterI.CompareFunc, (int)GLEnum.Lequal);
        }
        return sampler;
    }

    void SetMinFilter(uint sampler)
    {
        // The order of the cases matters: trilinear with mips but without BlendsMips falls through
        // to the last one, like bilinear.
        TextureMinFilter min = (Filter, HasMips) switch
        {
            (FilterMode.Point, false) => TextureMinFilter.Nearest,
            (FilterMode.Point, true) => TextureMinFilter.NearestMipmapNearest,
            (_, false) => TextureMinFilter.Linear,
            (FilterMode.Trilinear, true) when BlendsMips => TextureMinFilter.LinearMipmapLinear,
            _ => TextureMinFilter.LinearMipmapNearest,
        };
        Device.Gl.SamplerParameter(sampler, SamplerParameterI.MinFilter, (int)min);
    }
}
