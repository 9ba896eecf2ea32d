using Engine;

namespace NimbraRenderer;

/// <summary>The settings of an editor-only debug view. Scripts can set them, but they have no effect.</summary>
[ScriptApi]
public sealed class RenderFeatureFowardDebugDrawObject : InactiveRenderFeature
{
    public Material? m_OpaqueMaterial;
    public Material? m_TransparentMaterial;
    public Material? m_DefferMaterial;
    public ComputeShader? m_GlobalSDFVisualizeCS;
    public Material? m_BlitMaterial;
    public Texture? uvDebugTex;
    public Color[] LODColor = new Color[8];
}
