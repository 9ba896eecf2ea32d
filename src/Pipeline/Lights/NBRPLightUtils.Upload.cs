using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Uploads the lights of a frame. Objects refer to their lights by the indices in these arrays.
public static partial class NBRPLightUtils
{
    static readonly int maxAdditionalLightsCount = DeviceUtils.GetForwardMaxLightCountSupported();
    static readonly Vector4[] m_AdditionalLightPositions = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] m_AdditionalLightColors = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] m_AdditionalLightAttenuations = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] m_AdditionalLightSpotDirections = new Vector4[maxAdditionalLightsCount];
    static readonly Vector4[] m_AdditionalLightOcclusionProbeChannels = new Vector4[maxAdditionalLightsCount];
    static readonly float[] m_AdditionalLightsLayerMasks = new float[maxAdditionalLightsCount];

    public static void SetupShaderLightConstants(PassRenderContext ctx, NBRPRenderingData frameData)
    {
        SetupMainLightConstants(ctx, frameData);
        SetupAdditionalLightConstants(ctx, frameData);
        SetupPerFrameShaderConstants(ctx);
        LightData lights = frameData.lightData;
        ctx.cmd.SetKeyword(
            NBRPShaderKeywords.AdditionalLightsPixel,
            lights.additionalLightsCount > 0 && lights.maxPerObjectAdditionalLightsCount > 0
        );
    }

    public static void SetupMainLightConstants(PassRenderContext ctx, NBRPRenderingData frameData)
    {
        LightData lights = frameData.lightData;
        InitializeLightConstants_Common(
            lights.visibleLights,
            lights.mainLightIndex,
            out Vector4 position,
            out Vector4 color,
            out _,
            out _,
            out Vector4 channel
        );
        if (ctx.graph.HasActiveRenderFeature<RenderFeatureSkyAtmosphere>())
            color = Vector4.Scale(color, RenderFeatureSkyAtmosphere.TransmittanceTo(position));
        if (lights.supportsLightLayers)
            ctx.cmd.SetGlobalInt(ShaderPropertyID._MainLightLayerMask, LayersOf(lights, lights.mainLightIndex));
        ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightPosition, position);
        ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightColor, color);
        ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._MainLightOcclusionProbesChannel, channel);
        ctx.cmd.SetKeyword(NBRPShaderKeywords._NoMainLight, lights.mainLightIndex < 0);
    }

    /// <summary>Sets the main light parameters to those of another directional light.</summary>
    internal static void SetDirectionalLight(CommandBuffer cmd, LightData lights, int index)
    {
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
        if (SetupPerObjectLightIndices(frameData.cullResult, lights) == 0)
        {
            ctx.cmd.SetGlobalVector(NBRPLightConstantBuffer._AdditionalLightsCount, default);
            return;
        }
        int place = 0;
        for (int i = 0; i < lights.visibleLights.Count && place < maxAdditionalLightsCount; i++)
        {
            if (i == lights.mainLightIndex)
                continue;
            InitializeLightConstants_Common(
                lights.visibleLights,
                i,
                out m_AdditionalLightPositions[place],
                out m_AdditionalLightColors[place],
                out m_AdditionalLightAttenuations[place],
                out m_AdditionalLightSpotDirections[place],
                out m_AdditionalLightOcclusionProbeChannels[place]
            );
            float share = lights.visibleLights[i].share;
            m_AdditionalLightColors[place] = Vector4.Scale(m_AdditionalLightColors[place], new(share, share, share, 1f));
            m_AdditionalLightsLayerMasks[place] = lights.supportsLightLayers ? LayersOf(lights, i) : 0f;
            place++;
        }
        CommandBuffer cmd = ctx.cmd;
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsPosition, m_AdditionalLightPositions);
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsColor, m_AdditionalLightColors);
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsAttenuation, m_AdditionalLightAttenuations);
        cmd.SetGlobalVectorArray(NBRPLightConstantBuffer._AdditionalLightsSpotDir, m_AdditionalLightSpotDirections);
        cmd.SetGlobalVectorArray(
            NBRPLightConstantBuffer._AdditionalLightOcclusionProbeChannel,
            m_AdditionalLightOcclusionProbeChannels
        );
        if (lights.supportsLightLayers)
            cmd.SetGlobalFloatArray(NBRPLightConstantBuffer._AdditionalLightsLayerMasks, m_AdditionalLightsLayerMasks);
        cmd.SetGlobalVector(
            NBRPLightConstantBuffer._AdditionalLightsCount,
            new(lights.maxPerObjectAdditionalLightsCount, 0f, 0f, 0f)
        );
    }

    /// <summary>Sets the average ambient light.</summary>
    public static void SetupPerFrameShaderConstants(PassRenderContext ctx)
    {
        SphericalHarmonics probe = SceneLighting.ambientProbe;
        float strength = SceneLighting.reflectionIntensity;
        ctx.cmd.SetGlobalVector(
            ShaderPropertyID.glossyEnvironmentColor,
            new(probe[0, 0] * strength, probe[1, 0] * strength, probe[2, 0] * strength, strength)
        );
    }

    /// <summary>
    /// Converts the light indices of the culling results to indices in the shader arrays. The main light and lights that exceed
    /// the arrays are removed. Returns the number of remaining lights.
    /// </summary>
    public static int SetupPerObjectLightIndices(CullingResults cullResults, LightData lightData)
    {
        Span<int> map = cullResults.GetLightIndexMap();
        int removed = 0;
        int kept = 0;
        int i = 0;
        for (; i < lightData.visibleLights.Count && kept < maxAdditionalLightsCount; i++)
        {
            if (i == lightData.mainLightIndex)
            {
                map[i] = -1;
                removed++;
            }
            else
            {
                map[i] -= removed;
                kept++;
            }
        }
        map[i..].Fill(-1);
        cullResults.SetLightIndexMap(map);
        return kept;
    }

    internal static int LayersOf(LightData lights, int index) =>
        index < 0 ? 0
        : lights.visibleLights[index].light?.GetComponent<NimbraAdditionalLightData>() is { } own ? own.lightLayerMask
        : (int)LightLayerEnum.LightLayerDefault;
}
