using System.Reflection;
using Engine;

namespace NimbraRenderer;

public enum NBRPRenderPath
{
    Forward = 0,
    Defer = 1,
}

/// <summary>The color format in which the scene is rendered before tone mapping.</summary>
public enum NBRPRenderTargetFormat
{
    RGBA16f = 0,
    R11G11B10 = 1,
}

public enum RenderPathQuality
{
    Ultra = 0,
    High = 1,
    Medium = 2,
    Low = 3,
}

public enum ColorGradingMode
{
    LowDynamicRange = 0,
    HighDynamicRange = 1,
}

/// <summary>
/// A render configuration, which cameras choose: the render features in their order, and their common settings.
/// </summary>
[ScriptApi]
public sealed partial class NBRPRenderConfig : SettingsAsset
{
    /// <summary>The fields that are not copied from <see cref="m_Level"/>.</summary>
    static readonly string[] fieldsNotInherited =
    [
        nameof(m_Base),
        nameof(m_Level),
        nameof(m_WithoutFeatures),
        nameof(m_RendererFeatures),
        nameof(m_RenderPath),
    ];

    /// <summary>The shader that the engine uses to copy textures, or null for the engine's built-in shader.</summary>
    public Shader? m_CoreBlitPS;
    public Shader? m_CoreBlitColorAndDepthPS;

    /// <summary>
    /// The configuration from which this one inherits all features except the classes in <see cref="m_WithoutFeatures"/>. A
    /// feature in this configuration replaces the inherited feature of the same class, so lower quality levels only list the
    /// differences.
    /// </summary>
    public NBRPRenderConfig? m_Base;
    public List<string> m_WithoutFeatures = [];

    /// <summary>
    /// The configuration of a quality level, or null. All settings except the render path are copied from it. Its features
    /// replace the features of the same class that are inherited from <see cref="m_Base"/>.
    /// </summary>
    public NBRPRenderConfig? m_Level;

    /// <summary>The render features. Passes at the same inject point run in the order of this list.</summary>
    public List<INBRPRenderFeature?> m_RendererFeatures = [];
    public NBRPRenderPath m_RenderPath = NBRPRenderPath.Forward;

    /// <summary>Whether cameras render in high dynamic range. Otherwise colors are limited to the range of the display.</summary>
    public bool m_UseHdrInternalRT = true;
    public NBRPRenderTargetFormat m_RenderFormat = NBRPRenderTargetFormat.R11G11B10;
    public bool m_HdrDisplay;
    public DepthBits m_DepthFormat = DepthBits.Depth24;

    /// <summary>
    /// The render size of game cameras as a fraction of their target's size. It is divided by <see cref="m_RenderUIScale"/>.
    /// </summary>
    public float m_RenderScale = 1f;
    public float m_RenderUIScale = 1f;

    /// <summary>
    /// The distance in meters from which objects are drawn with simplified meshes, if they have any. 0 disables this. The
    /// distance is multiplied by <see cref="Mesh.coarserFrom"/>.
    /// </summary>
    public float m_CoarseDistance;

    /// <summary>Multiplies the level-of-detail distances that the scene specifies for open-world terrain.</summary>
    public float m_LandReach = 1f;

    /// <inheritdoc cref="Engine.Rendering.GraphicsSettings.blendsTextureLevels"/>
    public bool m_BlendTextureLevels = true;

    /// <summary>
    /// The maximum number of lights per object, in addition to the main light. The pipeline supports at most 8.
    /// </summary>
    public int m_ForwardPerObjectLightCount = 4;
    public bool m_PostEffectEnable = true;

    /// <summary>Whether passes are merged on GPUs with tile memory.</summary>
    public bool m_TBDRRendering;
    public bool m_SRPBatcherEnable;
    public RenderPathQuality m_RenderPathQualtiy = RenderPathQuality.High;

    /// <summary>
    /// Whether the quality level was changed at run time. While true, each frame sets the shader keywords for the quality
    /// level.
    /// </summary>
    public bool m_IsDity;
    public ColorGradingMode m_GradingMode = ColorGradingMode.HighDynamicRange;

    /// <summary>The shadow settings that apply unless a volume overrides them.</summary>
    public NBRPShadowConfig m_ShadowConfig = new();
    public LayerMask m_OpaqueLayerMask = LayerMask.All;
    public LayerMask m_TransparentLayerMask = LayerMask.All;
    public bool m_ReflectionProbeBlending;
    public bool m_ReflectionProbeBoxProjection;

    /// <summary>Whether lights only affect objects with which they share a light layer.</summary>
    public bool m_EnableLightLayer;

    int viewCount;

    /// <summary>
    /// Applies the inherited settings and features. Logs an error if several features of a class are enabled: cameras with this
    /// configuration could not render.
    /// </summary>
    public override void OnLoad()
    {
        InheritSettings();
        InheritFeatures();
        // The inherited settings have been copied, so stored files and copies of this object must not apply them again.
        m_Base = m_Level = null;
        var enabledFeatures = m_RendererFeatures.Where(static feature => feature is { Enable: true, QualityEnable: true });
        foreach (
            var duplicates in enabledFeatures
                .GroupBy(static feature => feature!.GetType())
                .Where(static group => group.Count() > 1)
        )
            Debug.LogError(
                $"{duplicates.Count()} features of class {duplicates.Key.Name} are enabled. Only one per class can be active.",
                this
            );
    }

    void InheritSettings()
    {
        if (!m_Level.Exists())
            return;
        m_WithoutFeatures.AddRange(m_Level.m_WithoutFeatures);
        foreach (FieldInfo setting in typeof(NBRPRenderConfig).GetFields(BindingFlags.Instance | BindingFlags.Public))
            if (!fieldsNotInherited.Contains(setting.Name))
                setting.SetValue(this, setting.GetValue(m_Level));
    }

    /// <summary>
    /// Merges the inherited features with those of this configuration, in the order of the base. Features that the base does not
    /// have come last.
    /// </summary>
    void InheritFeatures()
    {
        if (!m_Base.Exists())
            return;
        List<INBRPRenderFeature?> ownFeatures = m_RendererFeatures;
        m_RendererFeatures = [];
        foreach (INBRPRenderFeature? feature in m_Base.m_RendererFeatures)
        {
            if (!feature.Exists() || m_WithoutFeatures.Contains(feature.GetType().Name))
                continue;
            int index = ownFeatures.FindIndex(other => other?.GetType() == feature.GetType());
            m_RendererFeatures.Add(index < 0 ? Copy(m_Level?.FindFeature(feature.GetType()) ?? feature) : ownFeatures[index]);
            if (index >= 0)
                ownFeatures.RemoveAt(index);
        }
        m_RendererFeatures.AddRange(ownFeatures);
    }

    static INBRPRenderFeature Copy(INBRPRenderFeature feature)
    {
        INBRPRenderFeature copy = Instantiate(feature);
        copy.name = feature.name;
        return copy;
    }

    /// <summary>Removes features that could not be loaded. Returns whether there were any.</summary>
    public bool DoCheck() => m_RendererFeatures.RemoveAll(static feature => !feature.Exists()) > 0;

    /// <summary>Returns whether the configuration contains a feature of exactly this class, active or not.</summary>
    public bool HasRenderFeature(Type type) => FindFeature(type) is not null;

    /// <inheritdoc cref="HasRenderFeature(Type)"/>
    public bool HasRenderFeature<T>()
        where T : INBRPRenderFeature => HasRenderFeature(typeof(T));

    INBRPRenderFeature? FindFeature(Type type) => m_RendererFeatures.Find(feature => feature?.GetType() == type);

    /// <summary>Registers a camera view that renders with this configuration.</summary>
    internal void AddView() => viewCount++;

    /// <summary>Removes a camera view. After the last one, the features release their resources.</summary>
    internal void RemoveView()
    {
        if (--viewCount > 0)
            return;
        foreach (INBRPRenderFeature? feature in m_RendererFeatures)
            try
            {
                feature?.Dispose();
            }
            catch (Exception e)
            {
                Debug.LogException(e, feature);
            }
    }
}
