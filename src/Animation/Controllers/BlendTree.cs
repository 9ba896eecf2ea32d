using Engine.Animation;

namespace Engine;

/// <summary>
/// Blends between motions by a number of the controller: each is alone at its place, and between two places both have their
/// shares. All run through in the same time, so that steps stay in step.
/// </summary>
[ScriptApi]
public sealed class BlendTree : Motion
{
    /// <summary>The float parameter that decides.</summary>
    public string parameter = "";

    /// <summary>In the order of their places.</summary>
    [NoVAzaviz]
    public BlendedMotion[] motions = [];
}
