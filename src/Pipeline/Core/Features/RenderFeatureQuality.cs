using Engine;

namespace NimbraRenderer;

/// <summary>The quality levels for which a feature is intended. Only scripts use these values.</summary>
[ScriptApi]
public enum RenderFeatureQuality
{
    LowOnly = 0,
    LowAndMedium = 1,
    MediumOnly = 2,
    MediumAndHigh = 3,
    HighOnly = 4,
    Both = 5,
}
