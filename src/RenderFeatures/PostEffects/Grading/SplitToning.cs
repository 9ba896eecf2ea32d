using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings for tinting shadows and highlights in different colors. Gray causes no change.</summary>
[ScriptApi]
public sealed class SplitToning : NBRPVolumeData
{
    public ColorParameter shadows = new(Color.gray);
    public ColorParameter highlights = new(Color.gray);
    public ClampedFloatParameter balance = new(0f, -100f, 100f);

    public override bool IsActive() => shadows.value != Color.gray || highlights.value != Color.gray;

    public override bool IsTileCompatible() => true;
}
