using Engine;
using NimbraRenderer;

namespace VoskEngine;

/// <summary>Disables its object at low and medium graphics quality.</summary>
public sealed class EffectHider : Component
{
    /// <summary>The names of the pipeline assets for which the object is disabled.</summary>
    static readonly string[] hideLevels = ["NBRPRenderPipelineAsset_Low", "NBRPRenderPipelineAsset_Mideum"];

    public bool Show() => !hideLevels.Contains(NimbraRenderPipelineAsset.nimbraAsset?.name);

    public override void OnEnable() => UpdateVisibility();

    public override void Start() => UpdateVisibility();

    void UpdateVisibility()
    {
        if (!Show())
            sceneObject.SetActive(false);
    }
}
