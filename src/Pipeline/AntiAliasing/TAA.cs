using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings of TAA, which smooths edges over several frames.</summary>
[ScriptApi]
public sealed class TAA : NBRPVolumeData
{
    public BoolParameter EnableParameter = new(false);

    public override bool IsActive() => EnableParameter.value;

    public override bool IsTileCompatible() => false;
}
