using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum BloomType
{
    Gaussian = 0,
    Dualkwase = 1,
}

/// <summary>
/// Applies the graphics options of the player. The quality levels are pipeline assets, which scripts pass to
/// <see cref="Update"/>.
/// </summary>
[ScriptApi]
public static class QualitySettingManager
{
    static readonly string[] bloomFeatureNames =
    [
        "RenderFeatureBloom",
        "RenderFeatureEnhancedBloom",
        "RenderFeatureDualKawaseBloom",
    ];

    static List<INBRPRenderFeature?> Features => NimbraRenderPipelineAsset.nimbraAsset!.m_DefaultConfig!.m_RendererFeatures;

    static IEnumerable<INBRPRenderFeature?> AllFeatures =>
        NimbraRenderPipelineAsset.nimbraAsset!.configArray.SelectMany(static config => config?.m_RendererFeatures ?? []);

    /// <summary>
    /// Replaces the pipeline asset of the game and sets its quality level. The change applies from the next frame. Null has no
    /// effect.
    /// </summary>
    public static void Update(RenderPathQuality level, NimbraRenderPipelineAsset? asset)
    {
        if (!asset.Exists())
            return;
        GraphicsSettings.renderPipelineAsset = asset;
        asset.m_DefaultConfig!.m_RenderPathQualtiy = level;
        asset.m_DefaultConfig.m_IsDity = true;
    }

    public static void SetShadowQuality(
        int shadowHeight,
        int shadowWidth,
        bool supportMainShadow,
        bool supportAdditioanlShadow,
        bool softShadow
    )
    {
        if (NimbraRenderPipelineAsset.nimbraAsset?.m_DefaultConfig?.m_ShadowConfig is not { } shadows)
            return;
        shadows.mainLightShadowmapWidth = shadowWidth;
        shadows.mainLightShadowmapHeight = shadowHeight;
        shadows.supportsMainLightShadows = supportMainShadow;
        shadows.supportsAdditionalLightShadows = supportAdditioanlShadow;
        shadows.supportsSoftShadows = softShadow;
    }

    public static void SetFpsQualtiy(int vSyncCount, int targetFrameRate)
    {
        QualitySettings.vSyncCount = vSyncCount;
        Application.targetFrameRate = targetFrameRate;
    }

    /// <param name="calcWidth">Whether the width is calculated from the height and the aspect ratio of the screen.</param>
    public static void SetResoultionQuality(bool fullScreen, int height, int width, bool calcWidth) =>
        Screen.SetResolution(calcWidth ? (int)(GetResolutionAspect() * height) : width, height, fullScreen);

    public static float GetResolutionAspect() => (float)GetResolutionWidth() / GetResolutionHeight();

    public static int GetResolutionWidth() => Screen.currentResolution.width;

    public static int GetResolutionHeight() => Screen.currentResolution.height;

    /// <summary>Enables or disables all features with the given name in all configurations of the current pipeline.</summary>
    public static void SetFeatureEnable(string name, bool value)
    {
        foreach (INBRPRenderFeature? feature in Features.Concat(AllFeatures))
            if (feature?.name == name)
                feature.Enable = value;
    }

    /// <summary>Returns whether the feature with the given name is enabled in the default configuration.</summary>
    public static bool GetFeatureEnable(string name) => Features.Find(feature => feature?.name == name) is { Enable: true };

    public static Dictionary<string, bool> GetAllFeatureEnable()
    {
        var enabledByName = new Dictionary<string, bool>();
        foreach (INBRPRenderFeature? feature in Features)
            if (feature.Exists())
                enabledByName[feature.name] = feature.Enable;
        return enabledByName;
    }

    public static void SetBloomEnable(bool value)
    {
        foreach (string name in bloomFeatureNames)
            SetFeatureEnable(name, value);
    }

    /// <summary>Sets the bloom type, which overrides the type in the volume settings.</summary>
    public static void SetBloomType(BloomType type) =>
        BloomSettings.SelectedMode = type == BloomType.Dualkwase ? BloomMode.DualKawaseBloom : BloomMode.Bloom;

    public static void EnableGPUSkin(bool enable) => QualitySettings.gpuSkinning = enable;

    public static bool GetGPUSkinEnable() => QualitySettings.gpuSkinning;

    public static void SetSkinInterval(int interval) => QualitySettings.skinInterval = interval;

    public static int GetSkinInterval() => QualitySettings.skinInterval;

    /// <summary>Returns the SDK version of a mobile operating system. Always 0 on desktop systems.</summary>
    public static int GetSDKInt() => 0;
}
