using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Kept for stored profiles: <see cref="NimbraRenderer.CutinAsset"/> switches the effect.</summary>
[ScriptApi]
public sealed class Cutin : NBRPVolumeData
{
    public override bool IsActive() => false;

    public override bool IsTileCompatible() => false;
}
