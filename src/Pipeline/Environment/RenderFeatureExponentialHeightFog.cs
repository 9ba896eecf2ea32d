using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Fog that is thicker in the lowlands.</summary>
[ScriptApi]
public sealed class RenderFeatureExponentialHeightFog : InactiveRenderFeature
{
    /// <summary>The fog shows beams of light, so it needs shadows even where nothing else does.</summary>
    public bool HasVolumetricFog => false;

    /// <summary>Draws the fog over one side of the picture of the sky that things are lit by.</summary>
    internal void DrawOverCapture(PassRenderContext ctx, in Matrix4x4 view) { }
}
