/*
 * Passes the main light's shadow map to the shaders as keywords and global values.
 * RenderMainLightCascadeShadowmap calls SetupMainLightShadowReceiverConstants after drawing the
 * cascades, and this calls SetSpheres if there are several. Both read static values that
 * InitFeature stored for the current camera, so it must have returned true before.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Sets the shader parameters for reading the shadow map, which are declared in content/shaders/include/Shadows.glsl.
public static partial class MainLightCSM
{
    static readonly int worldToShadow = Shader.PropertyToID("_MainLightWorldToShadow");
    static readonly int shadowParams = Shader.PropertyToID("_MainLightShadowParams");
    static readonly int cascadeShadowSplitSphereRadii = Shader.PropertyToID("_CascadeShadowSplitSphereRadii");
    static readonly int shadowmapSize = Shader.PropertyToID("_MainLightShadowmapSize");
    /// <summary>
    /// The index is the cascade number. SetSpheres needs k_MaxCascades elements here.
    /// </summary>
    static readonly int[] cascadeShadowSplitSpheres =
    [
        Shader.PropertyToID("_CascadeShadowSplitSpheres0"),
        Shader.PropertyToID("_CascadeShadowSplitSpheres1"),
        Shader.PropertyToID("_CascadeShadowSplitSpheres2"),
        Shader.PropertyToID("_CascadeShadowSplitSpheres3"),
    ];

    static void SetupMainLightShadowReceiverConstants(CommandBuffer cmd, in VisibleLight shadowLight, bool isSoft)
    {
        bool hasCascades = shadowCasterCascadesCount > 1;
        cmd.SetKeyword(NBRPShaderKeywords.MainLightShadows, !hasCascades);
        cmd.SetKeyword(NBRPShaderKeywords.MainLightShadowCascades, hasCascades);
        cmd.SetKeyword(NBRPShaderKeywords.SoftShadows, isSoft);
        cmd.SetGlobalFloat(InputIDConst.IsMainLightRealtimeShadow, hasCascades ? 0f : 1f);

        // The matrices of unused cascades are zero.
        for (int i = 0; i < k_MaxCascades; i++)
            mainLightShadowMatrices[i] = shadowSliceData[i].shadowTransform;
        cmd.SetGlobalMatrixArray(worldToShadow, mainLightShadowMatrices);
        // For a distance of 50 and a border of 0.2, the squared distance is 2500 and fading starts
        // at 0.64 * 2500 = 1600. The scale is 1/900 and the bias -1600/900, which gives 0 at 1600
        // and 1 at 2500.
        NBRPShadowUtils.GetScaleAndBiasForLinearDistanceFade(
            maxShadowDistanceSq,
            cascadeBorder,
            out float fadeScale,
            out float fadeBias
        );
        // The light is not null here, because InitFeature returns false without one.
        float strength = Mathf.Clamp01(shadowLight.light!.shadowStrength * ShadowConfig.GetStrengthFactor());
        cmd.SetGlobalVector(shadowParams, new(strength, isSoft ? 1f : 0f, fadeScale, fadeBias));
        if (hasCascades)
            SetSpheres(cmd);
        // With hard shadows, the size is not set, so shaders must not rely on it then.
        if (isSoft)
        {
            float width = renderTargetWidth;
            float height = renderTargetHeight;
            cmd.SetGlobalVector(shadowmapSize, new(1f / width, 1f / height, width, height));
        }
    }

    /// <summary>
    /// Sets the bounding spheres of the cascades. Shaders use the first cascade whose sphere contains the position.
    /// </summary>
    static void SetSpheres(CommandBuffer cmd)
    {
        for (int i = 0; i < k_MaxCascades; i++)
            cmd.SetGlobalVector(cascadeShadowSplitSpheres[i], shadowSliceData[i].splitData.cullingSphere);
        // InitFeature clears unused cascades, so their radius is 0. Two cascades with radii of 10
        // and 30 give (100, 900, 0, 0).
        cmd.SetGlobalVector(
            cascadeShadowSplitSphereRadii,
            new(GetSquaredRadius(0), GetSquaredRadius(1), GetSquaredRadius(2), GetSquaredRadius(3))
        );

        static float GetSquaredRadius(int cascade)
        {
            float radius = shadowSliceData[cascade].splitData.cullingSphere.w;
            return radius * radius;
        }
    }
}
