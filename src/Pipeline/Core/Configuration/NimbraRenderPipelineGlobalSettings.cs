using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The project-wide settings of the render pipeline: the names of the light layers.</summary>
public sealed class NimbraRenderPipelineGlobalSettings : SettingsAsset
{
    public const int k_AssetVersion = 2;
    public const string defaultAssetName = "NimbraRenderPipelineGlobalSettings";
    const int LayerCount = 32;

    static readonly string[] defaultLightLayerNames =
    [
        "Light Layer default",
        "Light Layer 1",
        "Light Layer 2",
        "Light Layer 3",
        "Light Layer 4",
        "Light Layer 5",
        "Light Layer 6",
        "Light Layer 7",
    ];
    static NimbraRenderPipelineGlobalSettings? cachedInstance;

    public string lightLayerName0 = defaultLightLayerNames[0];
    public string lightLayerName1 = defaultLightLayerNames[1];
    public string lightLayerName2 = defaultLightLayerNames[2];
    public string lightLayerName3 = defaultLightLayerNames[3];
    public string lightLayerName4 = defaultLightLayerNames[4];
    public string lightLayerName5 = defaultLightLayerNames[5];
    public string lightLayerName6 = defaultLightLayerNames[6];
    public string lightLayerName7 = defaultLightLayerNames[7];

    string[]? cachedLayerNames;
    string[]? cachedPrefixedLayerNames;

    /// <summary>Gets the registered settings, or null if there are none.</summary>
    public static NimbraRenderPipelineGlobalSettings? instance =>
        cachedInstance ??=
            GraphicsSettings.GetSettingsForRenderPipeline(typeof(NimbraRenderPipeline)) as NimbraRenderPipelineGlobalSettings;

    /// <summary>Gets the names of the eight light layers, followed by those of the unused layers.</summary>
    public string[] renderingLayerNames => GetOrBuild(ref cachedLayerNames);

    /// <summary>Gets the layer names with their indices as prefixes.</summary>
    public string[] prefixedRenderingLayerNames => GetOrBuild(ref cachedPrefixedLayerNames);

    public string[] renderingLayerMaskNames => renderingLayerNames;
    public string[] prefixedRenderingLayerMaskNames => prefixedRenderingLayerNames;
    public string[] prefixedLightLayerNames => prefixedRenderingLayerNames[..defaultLightLayerNames.Length];

    public string[] lightLayerNames =>
        [
            lightLayerName0,
            lightLayerName1,
            lightLayerName2,
            lightLayerName3,
            lightLayerName4,
            lightLayerName5,
            lightLayerName6,
            lightLayerName7,
        ];

    /// <summary>
    /// Registers the settings of the render pipeline, which replace the previously registered settings. Null only removes the
    /// previous settings.
    /// </summary>
    public static void UpdateGraphicsSettings(NimbraRenderPipelineGlobalSettings? newSettings)
    {
        if (newSettings == cachedInstance)
            return;
        if (newSettings is null)
            GraphicsSettings.UnregisterRenderPipelineSettings(typeof(NimbraRenderPipeline));
        else
            GraphicsSettings.RegisterRenderPipelineSettings(typeof(NimbraRenderPipeline), newSettings);
        cachedInstance = newSettings;
    }

    /// <summary>Updates the lists of layer names. Call this after a name has changed.</summary>
    public void UpdateRenderingLayerNames()
    {
        string[] layerNames = lightLayerNames;
        cachedLayerNames =
        [
            .. Enumerable.Range(0, LayerCount).Select(i => i < layerNames.Length ? layerNames[i] : $"Unused {i}"),
        ];
        cachedPrefixedLayerNames = [.. cachedLayerNames.Select((name, i) => $"{i}: {name}")];
    }

    string[] GetOrBuild(ref string[]? names)
    {
        if (names is null)
            UpdateRenderingLayerNames();
        return names!;
    }
}
