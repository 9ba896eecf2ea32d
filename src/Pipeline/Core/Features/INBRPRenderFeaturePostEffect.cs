using Engine;

namespace NimbraRenderer;

/// <summary>Base of effects on the picture: they follow the switches of the configuration and of the camera too.</summary>
[ScriptApi]
public abstract class INBRPRenderFeaturePostEffect : INBRPRenderFeature
{
    public override bool IsActive(NBRPRenderGraph graph) =>
        graph.Config.m_PostEffectEnable && graph.FrameData.addtionalCameraData.isEnablPostProcessing && base.IsActive(graph);
}
