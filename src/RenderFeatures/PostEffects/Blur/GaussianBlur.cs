using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Blurs the finished picture evenly, in rounds that each reach a little farther.</summary>
[ScriptApi]
public sealed class GaussianBlur : NBRPVolumeData
{
    public BoolParameter EnableParameter = new(false, true);

    /// <summary>Halves the reach so many times.</summary>
    public ClampedIntParameter DownSampleNum = new(2, 0, 6, true);
    public ClampedFloatParameter BlurSpreadSize = new(3f, 0f, 20f, true);
    public ClampedIntParameter BlurIterations = new(3, 0, 8, true);

    public override bool IsActive() => EnableParameter.share > 0f;

    public override bool IsTileCompatible() => false;
}
