using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Keeps the distances to the nearest surfaces around the main camera, as <see cref="GlobalSDFGenerateVolume"/> says. Each frame takes in
/// the bricks of one new mesh; every few frames the pages in which something has moved are worked out anew.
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

    /// <summary>Frames since the field was last brought up to date.</summary>
    int Timer = 999;

    public RenderFeatureGlobalSDFGenerate() => (setUp, render) = (SetUp, GlobalSDFGenerate);

    static GlobalSDFGenerateVolume Settings => VolumeManager.stack.GetComponent<GlobalSDFGenerateVolume>();

    /// <summary>Where the processor draws, this takes longer than all the rest of the frame.</summary>
    public override void OnLoad() => QualityEnable &= Screen.window is not { Driver.IsSoftware: true };

    /// <summary>The field lies around the main camera, so no other camera has one.</summary>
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
