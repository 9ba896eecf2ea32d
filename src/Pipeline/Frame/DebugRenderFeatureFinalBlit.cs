using Engine;

namespace NimbraRenderer;

/// <summary>The final blit of an editor-only debug view. It is never active in the client.</summary>
[ScriptApi]
public sealed class DebugRenderFeatureFinalBlit : InactiveRenderFeature
{
    public Material? m_BlitMaterial;
}
