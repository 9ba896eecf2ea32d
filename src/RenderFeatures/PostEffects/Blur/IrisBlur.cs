using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings of a blur that leaves only the center of the frame sharp.</summary>
[ScriptApi]
public sealed class IrisBlur : NBRPVolumeData
{
    public ClampedFloatParameter BlurRadius = new(0f, 0f, 4f);

    /// <summary>The number of samples. Higher values improve the quality and reduce the speed.</summary>
    public ClampedIntParameter Iteration = new(8, 4, 32);

    /// <summary>The size of the blurred area.</summary>
    public ClampedFloatParameter AreaSize = new(8f, 0f, 100f);

    public override bool IsActive() => BlurRadius.value > 0f && AreaSize.value > 0f;

    public override bool IsTileCompatible() => false;
}
