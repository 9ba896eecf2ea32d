using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>How the surfaces of the scene are stored: the stencil notes for each pixel how it is lit later.</summary>
public struct GBufferRenderData
{
    /// <summary>The bits that the lights do not use for themselves, nor others between the passes.</summary>
    const byte WriteMask = 0x6F;

    static readonly string[] materialTypes = ["Lit", "SimpleLit", "Unlit", ""];
    static readonly RenderStateBlock[] materialStates = [GetBlock(40), GetBlock(64), GetBlock(0), GetBlock(40)];

    public DrawingSettings drawSetting;
    public FilteringSettings filteringSettings;

    /// <summary>The tag of shaders that tells the material's type, its values, and the state that each of them gets.</summary>
    public string shaderTagType;
    public string[] tagValues;
    public RenderStateBlock[] stateBlocks;

    public void PrepareGBufferRenderData(NBRPRenderGraph graph, ShaderTagId shaderPass)
    {
        drawSetting = NBRPRenderUtils.CreateDrawingSettings(new(in shaderPass), graph.FrameData, SortingCriteria.CommonOpaque);
        drawSetting.perObjectData &= ~(PerObjectData.LightData | PerObjectData.LightIndices);
        filteringSettings = NBRPRenderUtils.ShownOpaque(graph);
        shaderTagType = "UniversalMaterialType";
        (tagValues, stateBlocks) = (materialTypes, materialStates);
    }

    static RenderStateBlock GetBlock(int stencilReference) =>
        new()
        {
            mask = RenderStateMask.Stencil,
            stencilState = new(readMask: 0, writeMask: WriteMask, pass: StencilOp.Replace),
            stencilReference = stencilReference,
        };
}
