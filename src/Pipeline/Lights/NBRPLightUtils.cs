using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Turns lights into the numbers that shaders compute with.</summary>
public static partial class NBRPLightUtils
{
    /// <summary>From this share of its range on, squared, a lamp fades out.</summary>
    const float FadeStart = 0.8f * 0.8f;

    // What shaders read where there is no light.
    static readonly Vector4 k_DefaultLightPosition = new(0f, 0f, 1f, 0f);
    static readonly Vector4 k_DefaultLightColor = new(0f, 0f, 0f, 1f);
    static readonly Vector4 k_DefaultLightAttenuation = new(0f, 1f, 0f, 1f);
    static readonly Vector4 k_DefaultLightSpotDirection = new(0f, 0f, 1f, 0f);

    /// <summary>The scene's sun, or else the brightest directional light; -1 when there is none.</summary>
    public static int GetMainLightIndex(List<VisibleLight> visibleLights)
    {
        int best = -1;
        float brightest = 0f;
        for (int i = 0; i < visibleLights.Count; i++)
        {
            if (visibleLights[i].light is not { } light)
                break;
            if (light.type != LightType.Directional)
                continue;
            if (light == SceneLighting.sun)
                return i;
            if (light.intensity > brightest)
                (best, brightest) = (i, light.intensity);
        }
        return best;
    }

    /// <summary>Everything about one light of the list; an index of -1 gives the values of a light that is not there.</summary>
    /// <param name="lightPos">The place and the range; for a directional light the way to it, and 0.</param>
    /// <param name="lightColor">The light, and how bright it makes the air: negative when it also casts shadows there.</param>
    /// <param name="lightAttenuation">Two numbers for the distance, then two for the angle to the middle of a spot.</param>
    /// <param name="lightOcclusionProbeChannel">A 1 in the place of the channel of baked shadow masks that holds the light.</param>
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
        lightPos = k_DefaultLightPosition;
        lightColor = k_DefaultLightColor;
        lightAttenuation = k_DefaultLightAttenuation;
        lightSpotDir = k_DefaultLightSpotDirection;
        lightOcclusionProbeChannel = default;
        if (lightIndex < 0)
            return;
        VisibleLight light = lights[lightIndex];
        lightPos =
            light.lightType == LightType.Directional
                ? Backward(light.localToWorldMatrix)
                : new(light.localToWorldMatrix.GetColumn(3), light.range);
        lightColor = light.finalColor;
        lightColor.w = ScatteringOf(light.light);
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

    /// <param name="innerSpotAngle">Where a spot has its full strength; null takes the usual share of its cone.</param>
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
        lightAttenuation = k_DefaultLightAttenuation;
        lightSpotDir = k_DefaultLightSpotDirection;
        if (lightType == LightType.Directional)
            return;
        float square = lightRange * lightRange;
        lightAttenuation.x = 1f / MathF.Max(square, 0.0001f);
        lightAttenuation.y = 1f / (1f - FadeStart);
        if (lightType != LightType.Spot)
            return;

        const float UsualInnerShare = 46f / 64f;
        lightSpotDir = Backward(lightLocalToWorldMatrix);
        float outer = spotAngle * 0.5f * Mathf.Deg2Rad;
        float inner = innerSpotAngle * 0.5f * Mathf.Deg2Rad ?? MathF.Atan(MathF.Tan(outer) * UsualInnerShare);
        float scale = 1f / MathF.Max(MathF.Cos(inner) - MathF.Cos(outer), 0.001f);
        lightAttenuation.z = scale;
        lightAttenuation.w = -MathF.Cos(outer) * scale;
    }

    static Vector4 Backward(in Matrix4x4 localToWorld) => new(-(Vector3)localToWorld.GetColumn(2), 0f);

    static float ScatteringOf(Light? light)
    {
        if (light?.GetComponent<NimbraAdditionalLightData>() is not { } own)
            return NimbraAdditionalLightData.DefaultScattering;
        return own.castVolumetricShadow ? -own.volumetricScatteringIntensity : own.volumetricScatteringIntensity;
    }
}
