using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Global shader keywords and values that apply to a whole frame of a camera.
public static partial class NBRPRenderUtils
{
    const string TransparentShadowReceiver = "TRANSPARENT_SHADOW_RECEIVER";
    const double UnscaledTimePeriod = 314.15;

    /// <summary>The color and density of the haze. Zero means clear air. See content/shaders/include/Air.glsl.</summary>
    internal static readonly int haze = Shader.PropertyToID("_Haze");
    internal static readonly int hazeGlow = Shader.PropertyToID("_HazeGlow");

    /// <summary>
    /// The keywords that are disabled at the start of a frame. Otherwise, the settings of the previous camera would apply.
    /// </summary>
    static readonly string[] frameKeywords =
    [
        NBRPShaderKeywords.MainLightShadows,
        NBRPShaderKeywords.MainLightShadowCascades,
        NBRPShaderKeywords.AdditionalLightsVertex,
        NBRPShaderKeywords.AdditionalLightsPixel,
        NBRPShaderKeywords.AdditionalLightShadows,
        NBRPShaderKeywords.SoftShadows,
        NBRPShaderKeywords.MixedLightingSubtractive,
        NBRPShaderKeywords.LightmapShadowMixing,
        NBRPShaderKeywords.ShadowsShadowMask,
        NBRPShaderKeywords.LinearToSRGBConversion,
        NBRPShaderKeywords.LightCookies,
        NBRPShaderKeywords.SSPRENANLE,
        TransparentShadowReceiver,
    ];

    public static void ClearRenderState(CommandBuffer cmd)
    {
        foreach (string keyword in frameKeywords)
            cmd.DisableKeyword(keyword);
        cmd.SetGlobalVector(haze, default);
        cmd.SetGlobalTexture(InputIDConst.DepthTexture, Texture2D.blackTexture);
        cmd.SetGlobalFloat(InputIDConst.IsMainLightRealtimeShadow, 0f);
        cmd.SetGlobalFloat(InputIDConst.IsAdditionalLightRealtimeShadow, 0f);
    }

    /// <summary>
    /// Sets the keywords for the quality level if <see cref="CameraData.isDirty"/> is true. The highest level also includes the
    /// keyword of the next lower one.
    /// </summary>
    public static void SetGlobalShaderQualityKeywords(CommandBuffer cmd, CameraData cameraData)
    {
        if (!cameraData.isDirty)
            return;
        var quality = (int)cameraData.renderPathQuality;
        for (int i = 0; i < NBRPShaderKeywords.QUALITY.Length; i++)
        {
            bool isIncluded = quality == (int)RenderPathQuality.Ultra && i == (int)RenderPathQuality.High;
            cmd.SetKeyword(NBRPShaderKeywords.QUALITY[i], i == quality || isIncluded);
        }
    }

    public static void SetShaderTimeValues(CommandBuffer cmd, float time, float deltaTime, float smoothDeltaTime)
    {
        cmd.SetGlobalVector(ShaderPropertyID.time, new(time / 20f, time, time * 2f, time * 3f));
        cmd.SetGlobalVector(
            ShaderPropertyID.sinTime,
            new(MathF.Sin(time / 8f), MathF.Sin(time / 4f), MathF.Sin(time / 2f), MathF.Sin(time))
        );
        cmd.SetGlobalVector(
            ShaderPropertyID.cosTime,
            new(MathF.Cos(time / 8f), MathF.Cos(time / 4f), MathF.Cos(time / 2f), MathF.Cos(time))
        );
        // The frame rate is undefined while the game time is paused, so it is set to 0.
        cmd.SetGlobalVector(
            ShaderPropertyID.deltaTime,
            new(deltaTime, InverseOrZero(deltaTime), smoothDeltaTime, InverseOrZero(smoothDeltaTime))
        );
        cmd.SetGlobalVector(ShaderPropertyID.timeParameters, new(time, MathF.Sin(time), MathF.Cos(time), 0f));
        var unscaledTime = (float)(Time.unscaledTime % UnscaledTimePeriod);
        cmd.SetGlobalVector(
            ShaderPropertyID.unscaleTime,
            new(unscaledTime / 20f, unscaledTime, unscaledTime * 2f, unscaledTime * 3f)
        );
    }

    /// <summary>Sets the keywords for the combination of baked and real-time lighting in this frame.</summary>
    public static MixedLightingSetup SetUpBakingStatus(CommandBuffer cmd, NBRPRenderingData renderingData)
    {
        MixedLightingSetup mode = ResolveMixedLightingMode(renderingData);
        bool usesShadowmaskOnly =
            mode == MixedLightingSetup.ShadowMask && SceneLighting.shadowmaskMode == ShadowmaskMode.Shadowmask;
        cmd.SetKeyword(NBRPShaderKeywords.LightmapShadowMixing, mode == MixedLightingSetup.Subtractive || usesShadowmaskOnly);
        cmd.SetKeyword(NBRPShaderKeywords.ShadowsShadowMask, mode == MixedLightingSetup.ShadowMask);
        cmd.SetKeyword(NBRPShaderKeywords.MixedLightingSubtractive, mode == MixedLightingSetup.Subtractive);
        cmd.SetKeyword(NBRPShaderKeywords._DEFERRED_MIXED_LIGHTING, mode != MixedLightingSetup.None);
        return mode;
    }

    /// <summary>
    /// Returns the mixed lighting mode of the first visible light that casts shadows and whose shadows are partly baked, or
    /// None.
    /// </summary>
    public static MixedLightingSetup ResolveMixedLightingMode(NBRPRenderingData renderingData)
    {
        foreach (VisibleLight visible in renderingData.lightData.visibleLights)
        {
            if (visible.light is not { shadows: not LightShadows.None } light)
                continue;
            if (light.bakingOutput is not { isBaked: true, lightmapBakeType: LightmapBakeType.Mixed } baked)
                continue;
            if (baked.mixedLightingMode == MixedLightingMode.Subtractive)
                return MixedLightingSetup.Subtractive;
            if (baked.mixedLightingMode == MixedLightingMode.Shadowmask)
                return MixedLightingSetup.ShadowMask;
        }
        return MixedLightingSetup.None;
    }
}

/// <summary>The mode in which baked and real-time lighting are combined.</summary>
public enum MixedLightingSetup
{
    None = 0,
    ShadowMask = 1,
    Subtractive = 2,
}
