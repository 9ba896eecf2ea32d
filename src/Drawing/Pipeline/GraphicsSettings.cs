namespace Engine.Rendering;

/// <summary>The current render pipeline and the global settings of pipelines.</summary>
[ScriptApi]
public static class GraphicsSettings
{
    static readonly Dictionary<Type, Object> globalSettings = [];

    /// <summary>Gets or sets the asset of the current render pipeline. If it is null, nothing is drawn.</summary>
    public static PipelineAssetBase? renderPipelineAsset { get; set; }

    /// <summary>
    /// Gets or sets whether mip levels are blended (trilinear filtering). Without blending, the transitions are visible on large
    /// surfaces, but texture access takes half the time with software rendering.
    /// </summary>
    public static bool blendsTextureLevels
    {
        get => SamplerSettings.BlendsMips;
        set => SamplerSettings.BlendsMips = value;
    }

    public static Object? GetSettingsForRenderPipeline(Type pipeline) => globalSettings.GetValueOrDefault(pipeline);

    public static void RegisterRenderPipelineSettings(Type pipeline, Object settings) => globalSettings[pipeline] = settings;

    public static void UnregisterRenderPipelineSettings(Type pipeline) => globalSettings.Remove(pipeline);
}
