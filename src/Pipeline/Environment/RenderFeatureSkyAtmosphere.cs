using Engine;

namespace NimbraRenderer;

/// <summary>The sky as the air makes it, in the place of the painted one.</summary>
[ScriptApi]
public sealed class RenderFeatureSkyAtmosphere : InactiveRenderFeature
{
    /// <summary>The frame has the sky's light and its reflection for objects.</summary>
    public bool CapturesSkylight => false;

    /// <summary>What is left of the sun's light when it reaches the ground.</summary>
    internal Color TransmittanceTo(Vector3 sun) => Color.white;
}
