using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Has no effect. The class exists for stored volume profiles; <see cref="NimbraRenderer.CutinAsset"/> controls cut-ins.
/// </summary>
[ScriptApi]
public sealed class Cutin : NBRPVolumeData
{
    public override bool IsActive() => false;

    public override bool IsTileCompatible() => false;
}
