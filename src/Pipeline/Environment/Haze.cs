using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings of the haze, which tints distant objects with the color of the air.</summary>
[ScriptApi]
public sealed class Haze : NBRPVolumeData
{
    /// <summary>The extinction coefficient of the air per meter. 0 means clear air.</summary>
    public ClampedFloatParameter density = new(0f, 0f, 1f);

    /// <summary>
    /// The color of the air in white light. It is multiplied with the color of the sky, or with the ambient light if no
    /// atmosphere is rendered.
    /// </summary>
    public ColorParameter color = new(new(0.83f, 0.89f, 0.95f));

    public override bool IsActive() => density.value > 0f;

    public override bool IsTileCompatible() => true;
}
