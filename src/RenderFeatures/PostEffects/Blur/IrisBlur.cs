using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Leaves only the middle of the picture sharp.</summary>
[ScriptApi]
public sealed class IrisBlur : NBRPVolumeData
{
    public ClampedFloatParameter BlurRadius = new(0f, 0f, 4f);

    /// <summary>More of them are finer and slower.</summary>
    public ClampedIntParameter Iteration = new(8, 4, 32);

    /// <summary>How much of the picture is blurred.</summary>
    public ClampedFloatParameter AreaSize = new(8f, 0f, 100f);

    public override bool IsActive() => BlurRadius.value > 0f && AreaSize.value > 0f;

    public override bool IsTileCompatible() => false;
}
