using Engine;

namespace VoskEngine;

/// <summary>
/// Specifies how long an effect needs to fade out after it was stopped. During this time, the existing particles of the object
/// and its descendants remain visible.
/// </summary>
public sealed class EffectStopParams : Component
{
    /// <summary>The time in seconds that the effect needs to fade out.</summary>
    public float delayTime = 2f;
}
