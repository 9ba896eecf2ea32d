using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The settings of the render pipeline: the available render configurations and the default for cameras.</summary>
[ScriptApi]
public sealed class NimbraRenderPipelineAsset : PipelineAssetBase
{
    internal static readonly Dictionary<long, int> m_sCameraRenderConfig = [];

    /// <summary>The configuration of cameras without a <see cref="NimbraAdditionalCameraData"/>.</summary>
    public NBRPRenderConfig? m_DefaultConfig;

    /// <summary>
    /// The configurations that cameras can choose. Cameras that make no choice use the first one, so it should be the default.
    /// </summary>
    public List<NBRPRenderConfig?> m_RendererConfigArray = [];
    public Material? m_DefaultMaterial;

    /// <summary>Gets the pipeline asset of the game, or null if the game uses a different pipeline.</summary>
    public static NimbraRenderPipelineAsset? nimbraAsset => GraphicsSettings.renderPipelineAsset as NimbraRenderPipelineAsset;

    /// <summary>Gets the pipeline that was created or has rendered most recently.</summary>
    public NimbraRenderPipeline? Pipeline { get; internal set; }

    public NBRPRenderConfig? renderConfig => m_DefaultConfig;

    public List<NBRPRenderConfig?> configArray => m_RendererConfigArray;

    [Stored("m_DefaultRenderConfigIndex")]
    public int defaultRenderConfigIndex { get; set; }

    public override Material? defaultMaterial => m_DefaultMaterial;

    public override string[] renderingLayerMaskNames =>
        NimbraRenderPipelineGlobalSettings.instance?.renderingLayerMaskNames ?? [];

    public string[] prefixedRenderingLayerMaskNames =>
        NimbraRenderPipelineGlobalSettings.instance?.prefixedRenderingLayerMaskNames ?? [];

    /// <summary>Gets the display names of the choices for a camera: the default, followed by each configuration.</summary>
    public string[] rendererDisplayList =>
        [
            $"Default Renderer ({RendererDataDisplayName(m_RendererConfigArray.ElementAtOrDefault(defaultRenderConfigIndex))})",
            .. m_RendererConfigArray.Select((config, i) => $"{i}: {RendererDataDisplayName(config)}"),
        ];

    /// <summary>Gets the value that a camera stores for each entry of <see cref="rendererDisplayList"/>.</summary>
    public int[] rendererIndexList => [.. Enumerable.Range(-1, m_RendererConfigArray.Count + 1)];

    public override PipelineBase CreatePipeline() => Pipeline = new NimbraRenderPipeline(this);

    public static string RendererDataDisplayName(NBRPRenderConfig? config) =>
        config.Exists() ? config.name : "NULL (Missing RendererData)";
}
