using Engine;

namespace NimbraRenderer;

/// <summary>The sky as the air makes it, in the place of the painted one.</summary>
[ScriptApi]
public sealed class RenderFeatureSkyAtmosphere : InactiveRenderFeature
{
    /// <summary>The frame has the sky's light and its reflection for objects.</summary>
    public bool CapturesSkylight => false;
}
