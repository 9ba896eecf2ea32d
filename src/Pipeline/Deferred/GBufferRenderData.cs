using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The settings for drawing opaque objects into the G-buffer. The stencil buffer stores the lighting model of each pixel.
/// </summary>
public struct GBufferRenderData
{
    /// <summary>The stencil bits that objects write. Lights and other passes use the remaining bits.</summary>
    const byte WriteMask = 0x6F;

    static readonly string[] materialTypes = ["Lit", "SimpleLit", "Unlit", ""];
    static readonly RenderStateBlock[] materialStates = [GetBlock(40), GetBlock(64), GetBlock(0), GetBlock(40)];

    public DrawingSettings drawSetting;
    public FilteringSettings filteringSettings;

    /// <summary>The name of the shader tag that specifies the material type.</summary>
    public string shaderTagType;

    /// <summary>The values of the tag, in the same order as <see cref="stateBlocks"/>.</summary>
    public string[] tagValues;

    /// <summary>The render state for each material type.</summary>
    public RenderStateBlock[] stateBlocks;

    public void PrepareGBufferRenderData(NBRPRenderGraph graph, ShaderTagId shaderPass)
    {
        drawSetting = NBRPRenderUtils.CreateDrawingSettings(new(in shaderPass), graph.FrameData, SortingCriteria.CommonOpaque);
        drawSetting.perObjectData &= ~(PerObjectData.LightData | PerObjectData.LightIndices);
        filteringSettings = NBRPRenderUtils.GetOpaqueFilter(graph);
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
