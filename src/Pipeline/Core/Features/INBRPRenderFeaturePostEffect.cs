using Engine;

namespace NimbraRenderer;

/// <summary>
/// The base class for post effects. They are only active if the configuration and the camera have post-processing enabled.
/// </summary>
[ScriptApi]
public abstract class INBRPRenderFeaturePostEffect : INBRPRenderFeature
{
    public override bool IsActive(NBRPRenderGraph graph) =>
        graph.Config.m_PostEffectEnable && graph.FrameData.addtionalCameraData.isEnablPostProcessing && base.IsActive(graph);
}
