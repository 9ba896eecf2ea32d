using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Base of post effects that volumes switch on and set.</summary>
public abstract class RenderFeatureVolumeBase<TVolumeData> : INBRPRenderFeaturePostEffect
    where TVolumeData : NBRPVolumeData
{
    /// <summary>What the volumes around the camera say.</summary>
    public static TVolumeData volumeData => VolumeManager.stack.GetComponent<TVolumeData>();

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && volumeData.IsActive();
}
