using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings of a Gaussian blur of the finished frame. The blur radius increases with each iteration.</summary>
[ScriptApi]
public sealed class GaussianBlur : NBRPVolumeData
{
    public BoolParameter EnableParameter = new(false, true);

    /// <summary>The number of times that <see cref="BlurSpreadSize"/> is halved. The frame is not downsampled.</summary>
    public ClampedIntParameter DownSampleNum = new(2, 0, 6, true);
    public ClampedFloatParameter BlurSpreadSize = new(3f, 0f, 20f, true);
    public ClampedIntParameter BlurIterations = new(3, 0, 8, true);

    public override bool IsActive() => EnableParameter.blendFactor > 0f;

    public override bool IsTileCompatible() => false;
}
