using Engine.Animation;

namespace Engine;

/// <summary>
/// Blends between motions according to a parameter of the controller. Each motion has a value of the parameter at which it plays
/// alone; between two such values, both motions are mixed. All motions are stretched to the same duration, so that footsteps stay
/// synchronized.
/// </summary>
[ScriptApi]
public sealed class BlendTree : Motion
{
    /// <summary>The name of the float parameter that controls the blend.</summary>
    public string parameter = "";

    /// <summary>The motions, sorted by their parameter values.</summary>
    [NoVAzaviz]
    public BlendedMotion[] motions = [];
}
