namespace VoskEngine;

/// <summary>The detail level of effects.</summary>
public enum EffectLevels
{
    Low = 0,
    Medium = 1,
    High = 2,
    Ultra = 3,
}
