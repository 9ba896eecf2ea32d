namespace Engine.CameraRig;

/// <summary>The curve of a transition from one camera view to another.</summary>
[ScriptApi]
public enum RigBlendStyle
{
    /// <summary>Switches to the new view immediately.</summary>
    Cut,
    EaseInOut,

    /// <summary>Starts fast and slows down toward the new view.</summary>
    EaseIn,

    /// <summary>Starts slowly and accelerates toward the new view.</summary>
    EaseOut,

    /// <summary>Like <see cref="EaseIn"/>, but with a stronger effect: most of the movement is at the start.</summary>
    HardIn,

    /// <summary>Like <see cref="EaseOut"/>, but with a stronger effect: most of the movement is at the end.</summary>
    HardOut,
    Linear,

    /// <summary>
    /// Uses <see cref="RigBlend.customCurve"/>, whose time and value are from 0 to 1. Without a curve, the blend is linear.
    /// </summary>
    Custom,
}

/// <summary>A transition between two camera views: its curve and its duration in seconds.</summary>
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

    /// <summary>Returns the weight of the new view after a fraction of the duration. Both are from 0 to 1.</summary>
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

/// <summary>Special blends between certain cameras. The cameras are identified by the names of their objects.</summary>
[ScriptApi]
public sealed class RigBlendSettings : SettingsAsset
{
    public List<CustomBlend> blends = [];

    /// <summary>
    /// Returns the most specific blend from one camera to another, or null if none matches. The cameras are given by name.
    /// </summary>
    public RigBlend? Find(string from, string to)
    {
        CustomBlend? best = null;
        foreach (CustomBlend blend in blends)
            if (blend.Matches(from, to) && (best is null || blend.Specificity > best.Specificity))
                best = blend;
        return best?.blend;
    }

    [ScriptApi]
    [Stored]
    public sealed class CustomBlend
    {
        /// <summary>The name of the previous camera. If empty, the blend applies to any camera.</summary>
        public string from = "";

        /// <summary>The name of the new camera. If empty, the blend applies to any camera.</summary>
        public string to = "";
        public RigBlend blend = new();

        /// <summary>
        /// Gets the priority of the blend. A match of the new camera counts more than one of the previous camera.
        /// </summary>
        internal int Specificity => (to == "" ? 0 : 2) + (from == "" ? 0 : 1);

        internal bool Matches(string from, string to) =>
            (this.from == "" || this.from == from) && (this.to == "" || this.to == to);
    }
}
