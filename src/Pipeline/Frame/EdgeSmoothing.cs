/*
 * Holds a single switch, on by default, whose value alone decides whether the effect counts as
 * active.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings for smoothing jagged edges.</summary>
[ScriptApi]
public sealed class EdgeSmoothing : NBRPVolumeData
{
    public BoolParameter enable = new(true);

    public override bool IsActive() => enable.value;

    public override bool IsTileCompatible() => false;
}
