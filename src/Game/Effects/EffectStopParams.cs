using Engine;

namespace VoskEngine;

/// <summary>Stands in effects that need time when they are stopped: the particles at its object and below live on meanwhile.</summary>
public sealed class EffectStopParams : Component
{
    /// <summary>Seconds.</summary>
    public float delayTime = 2f;
}
