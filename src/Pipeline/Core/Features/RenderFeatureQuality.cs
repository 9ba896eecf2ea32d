using Engine;

namespace NimbraRenderer;

/// <summary>The qualities that a feature is meant for. Scripts choose features by it; the client itself does not.</summary>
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
