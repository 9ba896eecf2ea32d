namespace Engine.Rendering;

/// <summary>Which pipeline renders, and the settings that pipelines keep for the whole program.</summary>
[ScriptApi]
public static class GraphicsSettings
{
    static readonly Dictionary<Type, Object> globalSettings = [];

    /// <summary>The pipeline in use; without one nothing is drawn.</summary>
    public static PipelineAssetBase? renderPipelineAsset { get; set; }

    /// <summary>
    /// Textures blend from one of their smaller levels to the next. Without it the steps can be seen on large surfaces, and the processor
    /// needs half the time for each texture that it reads.
    /// </summary>
    public static bool blendsTextureLevels
    {
        get => SamplerSettings.BlendsLevels;
        set => SamplerSettings.BlendsLevels = value;
    }

    public static Object? GetSettingsForRenderPipeline(Type pipeline) => globalSettings.GetValueOrDefault(pipeline);

    public static void RegisterRenderPipelineSettings(Type pipeline, Object settings) => globalSettings[pipeline] = settings;

    public static void UnregisterRenderPipelineSettings(Type pipeline) => globalSettings.Remove(pipeline);
}
