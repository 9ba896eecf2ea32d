using Engine;

namespace NimbraRenderer;

/// <summary>Ends the frames of a debug view that only an editor has, so it is never active.</summary>
[ScriptApi]
public sealed class DebugRenderFeatureFinalBlit : InactiveRenderFeature
{
    public Material? m_BlitMaterial;
}
