using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The thin air that lies everywhere and takes the colours of what is far away.</summary>
[ScriptApi]
public sealed class Haze : NBRPVolumeData
{
    /// <summary>The share of a thing's light that is lost on each unit of its way; 0 is clear air.</summary>
    public ClampedFloatParameter density = new(0f, 0f, 1f);

    /// <summary>The colour of the air in white light. The light around it makes it bright or dark.</summary>
    public ColorParameter color = new(new(0.83f, 0.89f, 0.95f));

    public override bool IsActive() => density.value > 0f;

    public override bool IsTileCompatible() => true;
}
