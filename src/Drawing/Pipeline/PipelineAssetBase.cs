namespace Engine.Rendering;

/// <summary>The stored settings of a render pipeline, and the factory that creates it.</summary>
[ScriptApi(WithoutMembers = true)]
public abstract class PipelineAssetBase : Object
{
    /// <summary>
    /// Creates a pipeline. Called several times for the same asset, because warm-up runs use a separate pipeline. The previous
    /// pipeline can still be in use until the new one is ready.
    /// </summary>
    public abstract PipelineBase CreatePipeline();

    public virtual Material? defaultMaterial => null;
    public virtual string[] renderingLayerMaskNames => [];
}
