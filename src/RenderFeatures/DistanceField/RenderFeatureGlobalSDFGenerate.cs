using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Updates the global distance field around the main camera, as specified by <see cref="GlobalSDFGenerateVolume"/>. In each
/// frame, the bricks of at most one new mesh are added. Pages with changes are recalculated every few frames.
/// </summary>
[ScriptApi]
public sealed partial class RenderFeatureGlobalSDFGenerate : INBRPRenderFeature
{
    const string PassName = "GlobalSDFGenerate";

    readonly RenderFunc<GlobalSDFData> render;
    readonly SetUpFunc<GlobalSDFData> setUp;

    public ComputeShader? GlobalSDFGenerateshader;
    public ComputeShader? MeshSDFAtlasShader;

    InitGlobalSDFTextureCS? InitGlobalSDFTextureCS;
    ResetIndirectBufferCS? ResetIndirectBufferCS;
    CullObjectToClipMapCS? CullObjectToClipMapCS;
    BuildGridTilesCS? BuildGridTilesCS;
    CullObjectsToGridCS? CullObjectsToGridCS;
    RecalculateUsedPageBufferCS? RecalculateUsedPageBufferCS;
    RecalculatePageCS? RecalculatePageCS;
    GenerateMeshSDFBrickAtlasCS? GenerateMeshSDFBrickAtlasCS;

    /// <summary>The number of frames since the last update of the field.</summary>
    int framesSinceUpdate = 999;

    public RenderFeatureGlobalSDFGenerate() => (setUp, render) = (SetUp, GlobalSDFGenerate);

    static GlobalSDFGenerateVolume Settings => VolumeManager.stack.GetComponent<GlobalSDFGenerateVolume>();

    /// <summary>Disables the feature with software rendering, because it would take longer than the rest of the frame.</summary>
    public override void OnLoad() => QualityEnable &= Screen.window is not { Driver.IsSoftware: true };

    /// <summary>Returns whether the feature is active. Only the main camera has a distance field.</summary>
    public override bool IsActive(NBRPRenderGraph graph)
    {
        if (graph.FrameData.cameraData.camera != Camera.main)
            return false;
        GlobalSDFGenerateVolume settings = Settings;
        bool isActive =
            base.IsActive(graph) && settings.IsActive() && GlobalSDFGenerateshader.Exists() && MeshSDFAtlasShader.Exists();
        GlobalSDFScene.SceneInstance.ClipMaps = isActive ? (settings.ClipMap0AreaSize.value, settings.ClipMaps.value) : default;
        return isActive;
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, InjectPoint.GlobalSDFGenerate, setUp, render);
}
