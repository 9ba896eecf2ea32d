using System.Reflection;
using Engine;

namespace NimbraRenderer;

public enum NBRPRenderPath
{
    Forward = 0,
    Defer = 1,
}

/// <summary>The format of the scene's picture before it is brought into the range of the screen.</summary>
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

/// <summary>How cameras are rendered: the features in their order, and what they have in common.</summary>
[ScriptApi]
public sealed partial class NBRPRenderConfig : SettingsAsset
{
    /// <summary>What a configuration has of its own although it follows another one's <see cref="m_Level"/>.</summary>
    static readonly string[] notOfLevel =
    [
        nameof(m_Base),
        nameof(m_Level),
        nameof(m_WithoutFeatures),
        nameof(m_RendererFeatures),
        nameof(m_RenderPath),
    ];

    /// <summary>Copies pictures for the engine; none leaves that to the engine's own shader.</summary>
    public Shader? m_CoreBlitPS;
    public Shader? m_CoreBlitColorAndDepthPS;

    /// <summary>
    /// A configuration whose features this one has too, but for those of the named classes. Features of its own take the place of those
    /// of the same class. So a lower quality only says what is different.
    /// </summary>
    public NBRPRenderConfig? m_Base;
    public List<string> m_WithoutFeatures = [];

    /// <summary>
    /// The configuration that says what the level of quality costs, for one that draws in another way: from there come all settings but
    /// the path, which features of the base are left out, and how the others are set.
    /// </summary>
    public NBRPRenderConfig? m_Level;

    /// <summary>The order decides among passes at the same inject point.</summary>
    public List<INBRPRenderFeature?> m_RendererFeatures = [];
    public NBRPRenderPath m_RenderPath = NBRPRenderPath.Forward;

    /// <summary>Without it cameras render in the range of the screen.</summary>
    public bool m_UseHdrInternalRT = true;
    public NBRPRenderTargetFormat m_RenderFormat = NBRPRenderTargetFormat.R11G11B10;
    public bool m_HdrDisplay;
    public DepthBits m_DepthFormat = DepthBits.Depth24;

    /// <summary>The size that game cameras render at, as a share of their target's. The UI's own share takes part of it back.</summary>
    public float m_RenderScale = 1f;
    public float m_RenderUIScale = 1f;

    /// <summary>From this distance on things are drawn with coarser meshes, where they have some; 0 never does.</summary>
    public float m_CoarseDistance;

    /// <summary>How far each level of detail of a wide land reaches, as a share of what its scene says.</summary>
    public float m_LandReach = 1f;

    /// <inheritdoc cref="Engine.Rendering.GraphicsSettings.blendsTextureLevels"/>
    public bool m_BlendTextureLevels = true;

    /// <summary>The most lights that one object gets besides the main light.</summary>
    public int m_ForwardPerObjectLightCount = 4;
    public bool m_PostEffectEnable = true;

    /// <summary>Merges passes on devices with tile memory.</summary>
    public bool m_TBDRRendering;
    public bool m_SRPBatcherEnable;
    public RenderPathQuality m_RenderPathQualtiy = RenderPathQuality.High;

    /// <summary>The quality has been chosen while the game runs: shaders are told with every frame.</summary>
    public bool m_IsDity;
    public ColorGradingMode m_GradingMode = ColorGradingMode.HighDynamicRange;

    /// <summary>Holds where no volume brings shadow settings of its own.</summary>
    public NBRPShadowConfig m_ShadowConfig = new();
    public LayerMask m_OpaqueLayerMask = LayerMask.All;
    public LayerMask m_TransparentLayerMask = LayerMask.All;
    public bool m_ReflectionProbeBlending;
    public bool m_ReflectionProbeBoxProjection;

    /// <summary>Lights reach only objects with which they share a layer.</summary>
    public bool m_EnableLightLayer;

    int views;

    /// <summary>Only one feature of a class can be active, or the camera's frames are not drawn: better said once, at the start.</summary>
    public override void OnLoad()
    {
        TakeSettings();
        TakeFeatures();
        // What is stored or copied from here on has all of it itself.
        m_Base = m_Level = null;
        var enabled = m_RendererFeatures.Where(static feature => feature is { Enable: true, QualityEnable: true });
        foreach (var several in enabled.GroupBy(static feature => feature!.GetType()).Where(static group => group.Count() > 1))
            Debug.LogError($"{several.Count()} features of the class {several.Key.Name} are enabled: only one can be", this);
    }

    void TakeSettings()
    {
        if (!m_Level.Exists())
            return;
        m_WithoutFeatures.AddRange(m_Level.m_WithoutFeatures);
        foreach (FieldInfo setting in typeof(NBRPRenderConfig).GetFields(BindingFlags.Instance | BindingFlags.Public))
            if (!notOfLevel.Contains(setting.Name))
                setting.SetValue(this, setting.GetValue(m_Level));
    }

    /// <summary>In the order of the base; what that does not have comes last.</summary>
    void TakeFeatures()
    {
        if (!m_Base.Exists())
            return;
        List<INBRPRenderFeature?> own = m_RendererFeatures;
        m_RendererFeatures = [];
        foreach (INBRPRenderFeature? feature in m_Base.m_RendererFeatures)
        {
            if (!feature.Exists() || m_WithoutFeatures.Contains(feature.GetType().Name))
                continue;
            int place = own.FindIndex(other => other?.GetType() == feature.GetType());
            m_RendererFeatures.Add(place < 0 ? Copy(m_Level?.Find(feature.GetType()) ?? feature) : own[place]);
            if (place >= 0)
                own.RemoveAt(place);
        }
        m_RendererFeatures.AddRange(own);
    }

    static INBRPRenderFeature Copy(INBRPRenderFeature feature)
    {
        INBRPRenderFeature copy = Instantiate(feature);
        copy.name = feature.name;
        return copy;
    }

    /// <summary>Takes out features that could not be loaded; true when there were any.</summary>
    public bool DoCheck() => m_RendererFeatures.RemoveAll(static feature => !feature.Exists()) > 0;

    /// <summary>The list has a feature of exactly this class, active or not.</summary>
    public bool HasRenderFeature(Type type) => Find(type) is not null;

    /// <inheritdoc cref="HasRenderFeature(Type)"/>
    public bool HasRenderFeature<T>()
        where T : INBRPRenderFeature => HasRenderFeature(typeof(T));

    INBRPRenderFeature? Find(Type kind) => m_RendererFeatures.Find(feature => feature?.GetType() == kind);

    /// <summary>A camera's view renders with this configuration from now on.</summary>
    internal void AddView() => views++;

    /// <summary>With the last view that uses the configuration, its features let go of what they have made.</summary>
    internal void RemoveView()
    {
        if (--views > 0)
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
