using Engine;

namespace NimbraRenderer;

/// <summary>Settings of a debug view that only an editor has; scripts may set them, and nothing happens.</summary>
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
