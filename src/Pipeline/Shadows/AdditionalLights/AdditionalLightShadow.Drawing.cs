/*
 * Records one draw of shadow casters for each slice, then publishes what receivers need to sample
 * the result. RenderAdditionalShadowmapAtlas is the entry point and ends by calling
 * SetupAdditionalLightsShadowReceiverConstants. Both read static state that must be complete
 * beforehand: the slices with their placement and matrices, the shadow parameters of the lights,
 * and the texture size from OptimizeRTSize.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Draws the shadow map tiles and sets the shader parameters for reading them, which are declared in
// content/shaders/include/Shadows.glsl.
public static partial class AdditionalLightShadow
{
    static readonly int additionalLightsWorldToShadow = Shader.PropertyToID("_AdditionalLightsWorldToShadow");
    static readonly int additionalShadowParams = Shader.PropertyToID("_AdditionalShadowParams");
    static readonly int additionalShadowFadeParams = Shader.PropertyToID("_AdditionalShadowFadeParams");
    static readonly int additionalShadowmapSize = Shader.PropertyToID("_AdditionalShadowmapSize");

    /// <summary>
    /// Reused by each call and uploaded whole, so entries beyond the current slice count keep older
    /// values. Element i belongs to slices[i], whose count must not exceed MaxSlices;
    /// ShadowMapBudget starts with at most that many tiles.
    /// </summary>
    static readonly Matrix4x4[] shadowSliceIndexTo_WorldShadowMatrix = new Matrix4x4[MaxSlices];

    /// <summary>
    /// Draws the shadow casters on the given layers to all tiles of the bound shadow map, and sets the shader parameters for
    /// reading it.
    /// </summary>
    /// <param name="isStored">
    /// Whether the shadow map is stored for later frames. If so, casters that listeners draw in each frame are excluded.
    /// </param>
    public static void RenderAdditionalShadowmapAtlas(PassRenderContext ctx, LayerMask mask, bool isStored)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        // Stays on only for the loop, so that draws recorded later do not use this caster variant.
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.CastingPunctualLightShadow);
        // A point light occurs once for each of its faces, with the same LightIndex but its own
        // matrices and tile.
        foreach (ref readonly ShadowSlice slice in Slices)
        {
            VisibleLight light = frame.lightData.visibleLights[slice.LightIndex];
            var settings = new ShadowDrawingSettings(frame.cullResult, slice.LightIndex)
            {
                layerMask = mask,
                useRenderingLayerMaskTest = frame.lightData.supportsLightLayers,
                renderingLayerMask = frame.shadowData.casterLayers[slice.LightIndex],
                splitData = slice.Data.splitData,
            };
            // Calculated for each slice because it depends on the projection and on the final tile
            // size. A requested size of 1024 with a divisor of 2 is drawn at 512, so the layout
            // must be done first.
            Vector4 bias = NBRPShadowUtils.GetShadowBias(
                light,
                slice.LightIndex,
                frame.shadowData,
                slice.Data.projectionMatrix,
                slice.Data.resolution
            );
            // Must be recorded before the slice is drawn, as the draw uses the constants set last.
            NBRPShadowUtils.SetupShadowCasterConstantBuffer(ctx.cmd, light, bias);
            NBRPShadowUtils.RenderShadowSlice(ctx, slice.Data, settings, isStored);
        }
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.CastingPunctualLightShadow);
        SetupAdditionalLightsShadowReceiverConstants(ctx.cmd, frame);
    }

    static void SetupAdditionalLightsShadowReceiverConstants(CommandBuffer cmd, NBRPRenderingData frame)
    {
        bool isSoft = false;
        for (int i = 0; i < slices.Count; i++)
        {
            shadowSliceIndexTo_WorldShadowMatrix[i] = slices[i].Data.shadowTransform;
            // One soft slice is enough to turn on soft filtering for the whole set, provided that
            // the settings support it.
            isSoft |= slices[i].IsSoft && frame.shadowData.supportsSoftShadows;
        }
        frame.shadowData.isKeywordAdditionalLightShadowsEnabled = true;
        // Merges with the value already in the frame data, because the keyword is shared. If it
        // was true before, it stays on even if all slices here are hard.
        frame.shadowData.isKeywordSoftShadowsEnabled |= isSoft;
        cmd.EnableKeyword(NBRPShaderKeywords.AdditionalLightShadows);
        cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, frame.shadowData.isKeywordSoftShadowsEnabled);
        cmd.SetGlobalFloat(InputIDConst.IsAdditionalLightRealtimeShadow, 1f);
        cmd.SetGlobalMatrixArray(additionalLightsWorldToShadow, shadowSliceIndexTo_WorldShadowMatrix);
        cmd.SetGlobalVectorArray(additionalShadowParams, additionalLightIndexToShadowParams);
        float distance = frame.shadowData.maxShadowDistance;
        // Passes the squared distance, such as 2500 for 50 meters, so the resulting scale and bias
        // apply to squared distances.
        NBRPShadowUtils.GetScaleAndBiasForLinearDistanceFade(
            distance * distance,
            frame.shadowData.mainLightShadowCascadeBorder,
            out float scale,
            out float bias
        );
        cmd.SetGlobalVector(additionalShadowFadeParams, new(scale, bias, 0f, 0f));
        // Uses the reduced texture size, not the configured one. A texture of 2048 by 1024 gives
        // (1/2048, 1/1024, 2048, 1024): the texel size, then the dimensions.
        float width = renderTargetWidth;
        float height = renderTargetHeight;
        cmd.SetGlobalVector(additionalShadowmapSize, new(1f / width, 1f / height, width, height));
    }
}
