namespace Engine.CameraRig;

/// <summary>How one view goes over into the next.</summary>
[ScriptApi]
public enum RigBlendStyle
{
    /// <summary>At once.</summary>
    Cut,
    EaseInOut,

    /// <summary>Sets off at once and comes to rest gently in the new view.</summary>
    EaseIn,

    /// <summary>Leaves the old view gently.</summary>
    EaseOut,

    /// <summary>As <see cref="EaseIn"/>, with most of the way right at the start.</summary>
    HardIn,

    /// <summary>As <see cref="EaseOut"/>, with most of the way right at the end.</summary>
    HardOut,
    Linear,

    /// <summary>By the curve of the blend, from 0 to 1 over its share of the time.</summary>
    Custom,
}

/// <summary>A style and the seconds that it takes.</summary>
[ScriptApi]
[Stored]
public sealed class RigBlend(RigBlendStyle style, float time)
{
    public RigBlendStyle style = style;
    public float time = time;
    public AnimationCurve? customCurve;

    public RigBlend()
        : this(RigBlendStyle.EaseInOut, 2f) { }

    internal float Duration => style == RigBlendStyle.Cut || !(time > 0f) ? 0f : time;

    /// <summary>How much of the new view is seen after a share of the time.</summary>
    internal float Evaluate(float t) =>
        style switch
        {
            RigBlendStyle.EaseInOut => t * t * (3f - 2f * t),
            RigBlendStyle.EaseIn => t * (2f - t),
            RigBlendStyle.EaseOut => t * t,
            RigBlendStyle.HardIn => 1f - MathF.Pow(1f - t, 4f),
            RigBlendStyle.HardOut => MathF.Pow(t, 4f),
            RigBlendStyle.Custom when customCurve is not null => Mathf.Clamp01(customCurve.Evaluate(t)),
            _ => t,
        };
}

/// <summary>The blends between certain cameras, by the names of their objects.</summary>
[ScriptApi]
public sealed class RigBlendSettings : SettingsAsset
{
    public List<CustomBlend> blends = [];

    /// <summary>The blend that says most about the two cameras; null when none is meant for them.</summary>
    public RigBlend? Find(string from, string to)
    {
        CustomBlend? best = null;
        foreach (CustomBlend blend in blends)
            if (blend.Fits(from, to) && (best is null || blend.Precision > best.Precision))
                best = blend;
        return best?.blend;
    }

    [ScriptApi]
    [Stored]
    public sealed class CustomBlend
    {
        /// <summary>The camera that is left; any, when empty.</summary>
        public string from = "";

        /// <summary>The camera that comes; any, when empty.</summary>
        public string to = "";
        public RigBlend blend = new();

        /// <summary>The camera that comes matters more than the one that is left.</summary>
        internal int Precision => (to == "" ? 0 : 2) + (from == "" ? 0 : 1);

        internal bool Fits(string from, string to) => (this.from == "" || this.from == from) && (this.to == "" || this.to == to);
    }
}
