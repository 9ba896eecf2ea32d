using Engine;
using NimbraRenderer;

namespace VoskEngine;

/// <summary>Takes its object away where pictures have to be drawn cheaply.</summary>
public sealed class EffectHider : Component
{
    /// <summary>The names of the pipeline assets with which the object is not shown.</summary>
    static readonly string[] m_HideLevels = ["NBRPRenderPipelineAsset_Low", "NBRPRenderPipelineAsset_Mideum"];

    public bool Show() => !m_HideLevels.Contains(NimbraRenderPipelineAsset.nimbraAsset?.name);

    public override void OnEnable() => Hide();

    public override void Start() => Hide();

    void Hide()
    {
        if (!Show())
            sceneObject.SetActive(false);
    }
}
