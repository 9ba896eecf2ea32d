/*
 * Turns the visible lights of a frame into global shader properties, with the main light in single
 * vectors and the others in parallel arrays. SetupShaderLightConstants runs the main, additional
 * and ambient steps and then sets a keyword. SetupPerObjectLightIndices renumbers the culling
 * results by the same rule as the loop that fills the arrays: skip the main light and stop at the
 * shared limit. Both loops must change together, or objects would be lit by the wrong lights. The
 * arrays are static and are overwritten by each upload.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Uploads the lights of a frame. Objects refer to their lights by the indices in these arrays.
public static partial class NBRPLightUtils
{
    /// <summary>
    /// Must stay above the arrays, because static initializers run in textual order and the arrays
    /// take their length from it. LightData.GetAdditionalIndex applies the same limit.
    /// </summary>
    static readonly int maxAdditionalLightsCount = DeviceUtils.GetForwardMaxLightCountSupported();
    static readonly Vector4[] additionalLightPositions = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] additionalLightColors = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] additionalLightAttenuations = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] additionalLightSpotDirections = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] additionalLightOcclusionProbeChannels = new Vector4[maxAdditionalLightsCount];
    static readonly float[] additionalLightsLayerMasks = new float[maxAdditionalLightsCount];

    public static void SetupShaderLightConstants(PassRenderContext ctx, NBRPRenderingData frameData)
    {
        SetupMainLightConstants(ctx, frameData);
        SetupAdditionalLightConstants(ctx, frameData);
        SetupPerFrameShaderConstants(ctx);
        LightData lights = frameData.lightData;
        // The keyword needs both a light to draw and a per-object limit above 0.
        ctx.cmd.SetKeyword(
            NBRPShaderKeywords.AdditionalLightsPixel,
            lights.additionalLightsCount > 0 && lights.maxPerObjectAdditionalLightsCount > 0
        );
    }

    public static void SetupMainLightConstants(PassRenderContext ctx, NBRPRenderingData frameData)
    {
        LightData lights = frameData.lightData;
        // The index may be -1 here; the results are uploaded regardless, and the _NoMainLight
        // keyword below tells shaders that there is no main light.
        InitializeLightConstants_Common(
            lights.visibleLights,
            lights.mainLightIndex,
            out Vector4 position,
            out Vector4 color,
            out _,
            out _,
            out Vector4 channel
        );
        // Tints the light by what the atmosphere lets through from its direction, component by
        // component.
        if (ctx.graph.HasActiveRenderFeature<RenderFeatureSkyAtmosphere>())
            color = Vector4.Scale(color, RenderFeatureSkyAtmosphere.GetSunTransmittance(position));
        if (lights.supportsLightLayers)
            ctx.cmd.SetGlobalInt(ShaderPropertyID._MainLightLayerMask, GetLightLayers(lights, lights.mainLightIndex));
        ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightPosition, position);
        ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightColor, color);
        ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightOcclusionProbesChannel, channel);
        ctx.cmd.SetKeyword(NBRPShaderKeywords._NoMainLight, lights.mainLightIndex < 0);
    }

    /// <summary>Sets the main light parameters to those of another directional light.</summary>
    internal static void SetDirectionalLight(CommandBuffer cmd, LightData lights, int index)
    {
        // Only position and color are replaced. The layer mask, occlusion channel and _NoMainLight
        // keyword keep their values, and no sun transmittance is applied. The change lasts until
        // these globals are set again, for example by SetupMainLightConstants.
        InitializeLightConstants_Common(
            lights.visibleLights,
            index,
            out Vector4 position,
            out Vector4 color,
            out _,
            out _,
            out _
        );
        cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightPosition, position);
        cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightColor, color);
    }

    public static void SetupAdditionalLightConstants(PassRenderContext ctx, NBRPRenderingData frameData)
    {
        LightData lights = frameData.lightData;
        // Also rewrites the light index map of the culling results, so the call is needed even
        // apart from its count.
        if (SetupPerObjectLightIndices(frameData.cullResult, lights) == 0)
        {
            // The arrays keep their earlier contents, so the zero count is what stops shaders from
            // reading them.
            ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._AdditionalLightsCount, default);
            return;
        }
        int index = 0;
        for (int i = 0; i < lights.visibleLights.Count && index < maxAdditionalLightsCount; i++)
        {
            // Skips without advancing index, which closes the gap: with three visible lights and
            // the main light at 1, lights 0 and 2 fill elements 0 and 1.
            if (i == lights.mainLightIndex)
                continue;
            InitializeLightConstants_Common(
                lights.visibleLights,
                i,
                out additionalLightPositions[index],
                out additionalLightColors[index],
                out additionalLightAttenuations[index],
                out additionalLightSpotDirections[index],
                out additionalLightOcclusionProbeChannels[index]
            );
            // Fades only x, y and z of the color; w is multiplied by 1 and stays as computed.
            float fadeWeight = lights.visibleLights[i].fadeWeight;
            additionalLightColors[index] = Vector4.Scale(
                additionalLightColors[index],
                new(fadeWeight, fadeWeight, fadeWeight, 1f)
            );
            additionalLightsLayerMasks[index] = lights.supportsLightLayers ? GetLightLayers(lights, i) : 0f;
            index++;
        }
        CommandBuffer cmd = ctx.cmd;
        // Whole arrays are uploaded. Elements from index onward may still hold lights of an
        // earlier call, but no entry of the index map points to them.
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsPosition, additionalLightPositions);
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsColor, additionalLightColors);
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsAttenuation, additionalLightAttenuations);
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsSpotDir, additionalLightSpotDirections);
        cmd.SetGlobalVectorArray(
            NBRPLightConstantBuffer._AdditionalLightOcclusionProbeChannel,
            additionalLightOcclusionProbeChannels
        );
        if (lights.supportsLightLayers)
            cmd.SetGlobalFloatArray(NBRPLightConstantBuffer._AdditionalLightsLayerMasks, additionalLightsLayerMasks);
        cmd.SetGlobalVector(
            NBRPLightConstantBuffer._AdditionalLightsCount,
            new(lights.maxPerObjectAdditionalLightsCount, 0f, 0f, 0f)
        );
    }

    /// <summary>Sets the average ambient light.</summary>
    public static void SetupPerFrameShaderConstants(PassRenderContext ctx)
    {
        // Coefficient 0 of each color channel is the constant term of the spherical harmonics,
        // hence the average over all directions. The w component carries the reflection intensity
        // alone.
        SphericalHarmonics probe = SceneLighting.ambientProbe;
        float intensity = SceneLighting.reflectionIntensity;
        ctx.cmd.SetGlobalVector(
            ShaderPropertyID.glossyEnvironmentColor,
            new(probe[0, 0] * intensity, probe[1, 0] * intensity, probe[2, 0] * intensity, intensity)
        );
    }

    /// <summary>
    /// Converts the light indices of the culling results to indices in the shader arrays. The main light and lights that exceed
    /// the arrays are removed. Returns the number of remaining lights.
    /// </summary>
    public static int SetupPerObjectLightIndices(CullingResults cullResults, LightData lightData)
    {
        Span<int> map = cullResults.GetLightIndexMap();
        int removedCount = 0;
        int keptCount = 0;
        int i = 0;
        for (; i < lightData.visibleLights.Count && keptCount < maxAdditionalLightsCount; i++)
        {
            if (i == lightData.mainLightIndex)
            {
                map[i] = -1;
                removedCount++;
            }
            else
            {
                // Shifts the index down by one once the main light has been passed. With the main
                // light at 1, a map of 0, 1, 2 becomes 0, -1, 1.
                map[i] -= removedCount;
                keptCount++;
            }
        }
        // Clears entries beyond the limit or the visible lights. With a limit of 2, four visible
        // lights and the main light at 0, the loop ends at i = 3 and entry 3 becomes -1.
        map[i..].Fill(-1);
        cullResults.SetLightIndexMap(map);
        return keptCount;
    }

    /// <summary>
    /// Gives 0, no layers, for a missing light, and the default layer for a light without a
    /// NimbraAdditionalLightData component.
    /// </summary>
    internal static int GetLightLayers(LightData lights, int index) =>
        index < 0 ? 0
        : lights.visibleLights[index].light?.GetComponent<NimbraAdditionalLightData>() is { } additionalData
            ? additionalData.lightLayerMask
        : (int)LightLayerEnum.LightLayerDefault;
}
