using Engine;

namespace NimbraRenderer;

/// <summary>Fog that is thicker in the lowlands.</summary>
[ScriptApi]
public sealed class RenderFeatureExponentialHeightFog : InactiveRenderFeature
{
    /// <summary>The fog shows beams of light, so it needs shadows even where nothing else does.</summary>
    public bool HasVolumetricFog => false;
}
