namespace Engine.Rendering;

/// <summary>
/// A curve from 0 to 1 that shaders read as a texture. Volumes blend the samples of two curves, which can have different keys.
/// </summary>
[ScriptApi]
[Stored]
public sealed class TextureCurve : IStoreHooks
{
    const int Resolution = 128;

    [Stored("curve")]
    AnimationCurve keys = AnimationCurve.Linear(0f, 0f, 1f, 1f);

    [Stored("loop")]
    bool isLoop;
    readonly float[] samples = new float[Resolution];
    Texture2D? texture;
    bool isTextureOutdated = true;

    /// <summary>Creates a straight line from 0 to 1.</summary>
    public TextureCurve() => Sample();

    /// <param name="loop">Whether the end continues at the start, for example for hues.</param>
    public TextureCurve(AnimationCurve curve, bool loop = false)
    {
        keys = curve;
        isLoop = loop;
        Sample();
    }

    /// <summary>Gets or sets the keys. To change them, assign a new curve.</summary>
    public AnimationCurve curve
    {
        get => keys;
        set
        {
            keys = value;
            Sample();
            VolumeParameter.CountChange();
        }
    }

    public static TextureCurve Straight() => new();

    public static TextureCurve Flat(float value, bool loop = false) => new(AnimationCurve.Constant(value), loop);

    public float Evaluate(float time)
    {
        float position = Mathf.Clamp01(time) * (Resolution - 1);
        int index = Math.Min((int)position, Resolution - 2);
        return samples[index] + (samples[index + 1] - samples[index]) * (position - index);
    }

    /// <summary>Returns a texture with the samples in a single row, in the red channel.</summary>
    public Texture2D GetTexture()
    {
        if (!texture.Exists())
            texture = new(Resolution, 1, GraphicsFormat.R16_SFloat) { name = "Curve", wrapMode = TextureWrapMode.Clamp };
        else if (!isTextureOutdated)
            return texture;
        texture.SetPixels(Array.ConvertAll(samples, sample => new Color(sample, 0f, 0f)));
        texture.Apply();
        isTextureOutdated = false;
        return texture;
    }

    void IStoreHooks.BeforeStoring() { }

    void IStoreHooks.AfterLoading() => Sample();

    internal void CopyFrom(TextureCurve other)
    {
        keys = other.keys;
        isLoop = other.isLoop;
        other.samples.CopyTo(samples, 0);
        isTextureOutdated = true;
    }

    internal void BlendTowards(TextureCurve other, float weight)
    {
        for (int i = 0; i < Resolution; i++)
            samples[i] += (other.samples[i] - samples[i]) * weight;
        isTextureOutdated = true;
    }

    internal int GetSampleHash()
    {
        var hash = new HashCode();
        foreach (float sample in samples)
            hash.Add(sample);
        return hash.ToHashCode();
    }

    void Sample()
    {
        AnimationCurve source = isLoop && keys.length > 0 ? GetLoopedKeys() : keys;
        for (int i = 0; i < Resolution; i++)
            samples[i] = source.Evaluate(i / (Resolution - 1f));
        isTextureOutdated = true;
    }

    /// <summary>
    /// Returns the keys with the last key repeated before the first, and the first key repeated after the last.
    /// </summary>
    AnimationCurve GetLoopedKeys()
    {
        Keyframe[] all = keys.keys;
        return new([all[^1] with { time = all[^1].time - 1f }, .. all, all[0] with { time = all[0].time + 1f }]);
    }
}

[ScriptApi]
public sealed class TextureCurveParameter(TextureCurve value, bool overrideState = false)
    : VolumeParameter<TextureCurve>(value, overrideState)
{
    internal override void CopyValue(VolumeParameter from)
    {
        if (((TextureCurveParameter)from).value is { } curve)
            value.CopyFrom(curve);
    }

    // A script may have set the curve to null. This has no effect.
    internal override void BlendTowards(VolumeParameter target, float weight)
    {
        if (((TextureCurveParameter)target).value is { } curve)
            value.BlendTowards(curve, weight);
    }

    internal override int GetValueHash() => value?.GetSampleHash() ?? 0;
}
