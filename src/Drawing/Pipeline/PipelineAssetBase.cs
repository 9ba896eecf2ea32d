namespace Engine.Rendering;

/// <summary>The stored settings of a pipeline, and what makes it.</summary>
[ScriptApi(WithoutMembers = true)]
public abstract class PipelineAssetBase : Object
{
    /// <summary>Called whenever this asset or the settings change; the old pipeline has been disposed by then.</summary>
    public abstract PipelineBase CreatePipeline();

    public virtual Material? defaultMaterial => null;
    public virtual string[] renderingLayerMaskNames => [];
}
