using Engine;

namespace NimbraRenderer;

public enum NBRPRenderPath
{
    Forward = 0,
    Defer = 1,
}

/// <summary>How cameras are rendered: the features in their order, and what they have in common.</summary>
public class NBRPRenderConfig : SettingsAsset
{
    public List<INBRPRenderFeature?> m_RendererFeatures = [];
    public NBRPRenderPath m_RenderPath = NBRPRenderPath.Forward;
    public DepthBits m_DepthFormat = DepthBits.Depth24;

    /// <summary>Merges passes on devices with tile memory.</summary>
    public bool m_TBDRRendering;
}
