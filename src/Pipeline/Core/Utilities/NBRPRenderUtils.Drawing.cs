using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Settings for drawing renderers.
public static partial class NBRPRenderUtils
{
    const PerObjectData BakedObjectData =
        PerObjectData.LightProbe
        | PerObjectData.ReflectionProbes
        | PerObjectData.Lightmaps
        | PerObjectData.OcclusionProbe
        | PerObjectData.ShadowMask;
    const int MaterialStencilBits = 0x0F;

    static readonly ShaderTagId defaultPass = new("UniversalPipeline");

    /// <summary>Gets a filter for all opaque objects.</summary>
    public static FilteringSettings OpaqueFiterSetting => new(RenderQueueRange.opaque);

    /// <summary>Returns a filter for the opaque objects on the layers that the configuration and the camera display.</summary>
    public static FilteringSettings GetOpaqueFilter(NBRPRenderGraph graph) =>
        OpaqueFiterSetting with
        {
            layerMask = graph.Config.m_OpaqueLayerMask.value & graph.FrameData.addtionalCameraData.cullingLayerMask.value,
        };

    /// <summary>Gets a filter for all transparent objects.</summary>
    public static FilteringSettings TransparentFilterSetting => new(RenderQueueRange.transparent);

    /// <summary>
    /// Returns a filter for the transparent objects on the layers that the configuration and the camera display.
    /// </summary>
    public static FilteringSettings GetTransparentFilter(NBRPRenderGraph graph) =>
        TransparentFilterSetting with
        {
            layerMask = graph.Config.m_TransparentLayerMask.value & graph.FrameData.addtionalCameraData.cullingLayerMask.value,
        };

    public static PerObjectData GetPerObjectLightFlags(NBRPRenderingData renderingData) =>
        renderingData.lightData.maxPerObjectAdditionalLightsCount < 1
            ? BakedObjectData
            : BakedObjectData | PerObjectData.LightData | PerObjectData.LightIndices;

    /// <summary>
    /// Returns settings for drawing lit scene objects. Objects are drawn with all listed shader passes that their materials have,
    /// in this order.
    /// </summary>
    public static DrawingSettings CreateDrawingSettings(
        ReadOnlySpan<ShaderTagId> passes,
        NBRPRenderingData renderingData,
        SortingCriteria sorting
    )
    {
        DrawingSettings settings = CreateDrawingUISettings(passes, renderingData.cameraData.camera, sorting);
        settings.perObjectData = GetPerObjectLightFlags(renderingData);
        settings.mainLightIndex = renderingData.lightData.mainLightIndex;
        return settings;
    }

    /// <summary>Returns settings for drawing unlit UI objects.</summary>
    public static DrawingSettings CreateDrawingUISettings(
        ReadOnlySpan<ShaderTagId> passes,
        Camera camera,
        SortingCriteria sorting
    )
    {
        if (passes.IsEmpty)
        {
            Debug.LogWarning("ShaderTagId list is invalid. DrawingSettings is created with default pipeline ShaderTagId");
            passes = new(in defaultPass);
        }
        var settings = new DrawingSettings(passes[0], new(camera, sorting))
        {
            enableInstancing = camera.cameraType != CameraType.Preview,
        };
        for (int i = 1; i < passes.Length; i++)
            settings.SetShaderPassName(i, passes[i]);
        return settings;
    }

    /// <summary>
    /// Returns a stencil state that also writes the bits of a mask. The lower four bits are reserved for materials, the upper
    /// four for the pipeline.
    /// </summary>
    public static StencilState OverwriteStencil(StencilState state, int stencilWriteMask)
    {
        if (!state.enabled)
            return new(readMask: 0, writeMask: (byte)stencilWriteMask, pass: StencilOp.Replace);
        state.readMask &= MaterialStencilBits;
        state.writeMask |= (byte)stencilWriteMask;
        state.compareFunctionFront = ReplaceDisabled(state.compareFunctionFront);
        state.compareFunctionBack = ReplaceDisabled(state.compareFunctionBack);
        return state;
    }

    public static RenderStateBlock OverwriteStencil(ref RenderStateBlock block, int stencilWriteMask, int stencilRef)
    {
        block.stencilState = OverwriteStencil(block.stencilState, stencilWriteMask);
        block.mask |= RenderStateMask.Stencil;
        block.stencilReference = stencilRef | block.stencilReference & MaterialStencilBits;
        return block;
    }

    static CompareFunction ReplaceDisabled(CompareFunction function) =>
        function == CompareFunction.Disabled ? CompareFunction.Always : function;
}
