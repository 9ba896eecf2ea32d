using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Smooths the picture over several frames.</summary>
[ScriptApi]
public sealed class TAA : NBRPVolumeData
{
    public BoolParameter EnableParameter = new(false);

    public override bool IsActive() => EnableParameter.value;

    public override bool IsTileCompatible() => false;
}
