using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Converts lights to shader parameters.</summary>
public static partial class NBRPLightUtils
{
    /// <summary>The squared fraction of a light's range at which it starts to fade out.</summary>
    const float FadeStart = 0.8f * 0.8f;

    // The values for shaders if there is no light.
    static readonly Vector4 defaultLightPosition = new(0f, 0f, 1f, 0f);
    static readonly Vector4 defaultLightColor = new(0f, 0f, 0f, 1f);
    static readonly Vector4 defaultLightAttenuation = new(0f, 1f, 0f, 1f);
    static readonly Vector4 defaultLightSpotDirection = new(0f, 0f, 1f, 0f);

    /// <summary>
    /// Returns the index of the scene's sun, or of the brightest directional light if the sun is not visible. Returns -1 if there
    /// is none.
    /// </summary>
    public static int GetMainLightIndex(List<VisibleLight> visibleLights)
    {
        int brightestIndex = -1;
        float maxIntensity = 0f;
        for (int i = 0; i < visibleLights.Count; i++)
        {
            if (visibleLights[i].light is not { } light)
                break;
            if (light.type != LightType.Directional)
                continue;
            if (light == SceneLighting.sun)
                return i;
            if (light.intensity > maxIntensity)
                (brightestIndex, maxIntensity) = (i, light.intensity);
        }
        return brightestIndex;
    }

    /// <summary>
    /// Returns the shader parameters of a light. For the index -1, the parameters of an absent light are returned.
    /// </summary>
    /// <param name="lightPos">
    /// The position (xyz) and range (w). For a directional light, the direction to the light and 0.
    /// </param>
    /// <param name="lightColor">
    /// The color (xyz) and the strength of volumetric scattering (w), which is negative if the light casts volumetric shadows.
    /// </param>
    /// <param name="lightAttenuation">The distance attenuation (xy) and the angle attenuation of spot lights (zw).</param>
    /// <param name="lightOcclusionProbeChannel">
    /// A vector with a 1 in the channel of the baked shadow mask that contains this light, or zero.
    /// </param>
    public static void InitializeLightConstants_Common(
        List<VisibleLight> lights,
        int lightIndex,
        out Vector4 lightPos,
        out Vector4 lightColor,
        out Vector4 lightAttenuation,
        out Vector4 lightSpotDir,
        out Vector4 lightOcclusionProbeChannel
    )
    {
        lightPos = defaultLightPosition;
        lightColor = defaultLightColor;
        lightAttenuation = defaultLightAttenuation;
        lightSpotDir = defaultLightSpotDirection;
        lightOcclusionProbeChannel = default;
        if (lightIndex < 0)
            return;
        VisibleLight light = lights[lightIndex];
        lightPos =
            light.lightType == LightType.Directional
                ? GetBackwardDirection(light.localToWorldMatrix)
                : new(light.localToWorldMatrix.GetColumn(3), light.range);
        lightColor = light.finalColor;
        lightColor.w = GetScattering(light.light);
        GetLightAttenuationAndSpotDirection(
            light.lightType,
            light.range,
            light.localToWorldMatrix,
            light.spotAngle,
            light.light?.innerSpotAngle,
            out lightAttenuation,
            out lightSpotDir
        );
        if (
            light.light?.bakingOutput is
            { isBaked: true, lightmapBakeType: LightmapBakeType.Mixed, occlusionMaskChannel: var channel }
        )
            lightOcclusionProbeChannel = new(
                channel == 0 ? 1f : 0f,
                channel == 1 ? 1f : 0f,
                channel == 2 ? 1f : 0f,
                channel == 3 ? 1f : 0f
            );
    }

    /// <param name="innerSpotAngle">
    /// The angle in degrees within which a spot light has full strength, or null for the default fraction of the outer angle.
    /// </param>
    public static void GetLightAttenuationAndSpotDirection(
        LightType lightType,
        float lightRange,
        in Matrix4x4 lightLocalToWorldMatrix,
        float spotAngle,
        float? innerSpotAngle,
        out Vector4 lightAttenuation,
        out Vector4 lightSpotDir
    )
    {
        lightAttenuation = defaultLightAttenuation;
        lightSpotDir = defaultLightSpotDirection;
        if (lightType == LightType.Directional)
            return;
        float squaredRange = lightRange * lightRange;
        lightAttenuation.x = 1f / MathF.Max(squaredRange, 0.0001f);
        lightAttenuation.y = 1f / (1f - FadeStart);
        if (lightType != LightType.Spot)
            return;

        const float DefaultInnerRatio = 46f / 64f;
        lightSpotDir = GetBackwardDirection(lightLocalToWorldMatrix);
        float outer = spotAngle * 0.5f * Mathf.Deg2Rad;
        float inner = innerSpotAngle * 0.5f * Mathf.Deg2Rad ?? MathF.Atan(MathF.Tan(outer) * DefaultInnerRatio);
        float scale = 1f / MathF.Max(MathF.Cos(inner) - MathF.Cos(outer), 0.001f);
        lightAttenuation.z = scale;
        lightAttenuation.w = -MathF.Cos(outer) * scale;
    }

    static Vector4 GetBackwardDirection(in Matrix4x4 localToWorld) => new(-(Vector3)localToWorld.GetColumn(2), 0f);

    static float GetScattering(Light? light)
    {
        if (light?.GetComponent<NimbraAdditionalLightData>() is not { } additionalData)
            return NimbraAdditionalLightData.DefaultScattering;
        return additionalData.castVolumetricShadow
            ? -additionalData.volumetricScatteringIntensity
            : additionalData.volumetricScatteringIntensity;
    }
}
