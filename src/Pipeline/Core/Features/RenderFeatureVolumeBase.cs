using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The base class for post effects that are controlled by volumes.</summary>
public abstract class RenderFeatureVolumeBase<TVolumeData> : INBRPRenderFeaturePostEffect
    where TVolumeData : NBRPVolumeData
{
    /// <summary>Gets the blended settings of the volumes that affect the current camera.</summary>
    public static TVolumeData volumeData => VolumeManager.stack.GetComponent<TVolumeData>();

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && volumeData.IsActive();
}
