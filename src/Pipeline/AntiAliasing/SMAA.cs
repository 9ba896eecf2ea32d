/*
 * Holds the switch and the mode of SMAA as volume parameters, the mode through its own parameter
 * type for the enum.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum SMAAMode
{
    Low = 0,
    Medium = 1,
    High = 2,
}

[ScriptApi]
public sealed class SMAAModeParameter(SMAAMode value, bool overrideState = false)
    : VolumeParameter<SMAAMode>(value, overrideState);

/// <summary>Volume settings of SMAA, which smooths the edges of each frame separately.</summary>
[ScriptApi]
public sealed class SMAA : NBRPVolumeData
{
    public BoolParameter EnableParameter = new(false);
    public SMAAModeParameter mode = new(SMAAMode.Low);

    /// <summary>
    /// Only the switch counts, and it starts as false, so choosing a mode such as High does not
    /// activate SMAA.
    /// </summary>
    public override bool IsActive() => EnableParameter.value;

    public override bool IsTileCompatible() => false;
}
