namespace Engine.Rendering;

/// <summary>The stored settings of a render pipeline, and the factory that creates it.</summary>
[ScriptApi(WithoutMembers = true)]
public abstract class PipelineAssetBase : Object
{
    /// <summary>
    /// Creates the pipeline. Called after this asset or its settings have changed; the previous pipeline may still be in use
    /// until the new one is ready.
    /// </summary>
    public abstract PipelineBase CreatePipeline();

    public virtual Material? defaultMaterial => null;
    public virtual string[] renderingLayerMaskNames => [];
}
