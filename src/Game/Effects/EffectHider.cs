using Engine;
using NimbraRenderer;

namespace VoskEngine;

/// <summary>Disables its object at low and medium graphics quality.</summary>
public sealed class EffectHider : Component
{
    /// <summary>The names of the pipeline assets for which the object is disabled.</summary>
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
