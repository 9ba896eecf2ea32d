using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The stored settings of the whole pipeline: which configurations there are, and which one cameras have that ask for none.
/// </summary>
[ScriptApi]
public sealed class NimbraRenderPipelineAsset : PipelineAssetBase
{
    internal static readonly Dictionary<long, int> m_sCameraRenderConfig = [];

    /// <summary>For cameras without a <see cref="NimbraAdditionalCameraData"/>.</summary>
    public NBRPRenderConfig? m_DefaultConfig;

    /// <summary>
    /// What cameras choose from. Those that leave the choice open get the first one, so the default belongs there.
    /// </summary>
    public List<NBRPRenderConfig?> m_RendererConfigArray = [];
    public Material? m_DefaultMaterial;

    /// <summary>The pipeline of the game, when it is one of this kind.</summary>
    public static NimbraRenderPipelineAsset? nimbraAsset => GraphicsSettings.renderPipelineAsset as NimbraRenderPipelineAsset;

    /// <summary>The pipeline that was made last, or has rendered since.</summary>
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

    /// <summary>The choices for a camera as people read them: the default, then each configuration.</summary>
    public string[] rendererDisplayList =>
        [
            $"Default Renderer ({RendererDataDisplayName(m_RendererConfigArray.ElementAtOrDefault(defaultRenderConfigIndex))})",
            .. m_RendererConfigArray.Select((config, i) => $"{i}: {RendererDataDisplayName(config)}"),
        ];

    /// <summary>What a camera stores for each entry of <see cref="rendererDisplayList"/>.</summary>
    public int[] rendererIndexList => [.. Enumerable.Range(-1, m_RendererConfigArray.Count + 1)];

    public override PipelineBase CreatePipeline() => Pipeline = new NimbraRenderPipeline(this);

    public static string RendererDataDisplayName(NBRPRenderConfig? config) =>
        config.Exists() ? config.name : "NULL (Missing RendererData)";
}
