using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Keywords and values that hold for everything in a camera's frame.
public static partial class NBRPRenderUtils
{
    const string TransparentShadowReceiver = "TRANSPARENT_SHADOW_RECEIVER";
    const double UnscaledPeriod = 314.15;

    /// <summary>What the air does: see content/shaders/include/Air.glsl. Zero is clear air.</summary>
    internal static readonly int haze = Shader.PropertyToID("_Haze");
    internal static readonly int hazeGlow = Shader.PropertyToID("_HazeGlow");

    /// <summary>What a frame would otherwise inherit from the camera before it.</summary>
    static readonly string[] keywordsOfOneFrame =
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
        foreach (string keyword in keywordsOfOneFrame)
            cmd.DisableKeyword(keyword);
        cmd.SetGlobalVector(haze, default);
        cmd.SetGlobalTexture(InputIDConst.DepthTexture, Texture2D.blackTexture);
        cmd.SetGlobalFloat(InputIDConst.IsMainLightRealtimeShadow, 0f);
        cmd.SetGlobalFloat(InputIDConst.IsAdditionalLightRealtimeShadow, 0f);
    }

    /// <summary>Only after the quality has been chosen anew while the game runs; the highest one includes the next.</summary>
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
        // While the game's time stands still there is no number of steps in a second.
        cmd.SetGlobalVector(
            ShaderPropertyID.deltaTime,
            new(deltaTime, Inverse(deltaTime), smoothDeltaTime, Inverse(smoothDeltaTime))
        );
        cmd.SetGlobalVector(ShaderPropertyID.timeParameters, new(time, MathF.Sin(time), MathF.Cos(time), 0f));
        var unscaled = (float)(Time.unscaledTime % UnscaledPeriod);
        cmd.SetGlobalVector(ShaderPropertyID.unscaleTime, new(unscaled / 20f, unscaled, unscaled * 2f, unscaled * 3f));
    }

    /// <summary>Tells shaders how baked and real-time light go together in this picture.</summary>
    public static MixedLightingSetup SetUpBakingStatus(CommandBuffer cmd, NBRPRenderingData renderingData)
    {
        MixedLightingSetup mode = ResolveMixedLightingMode(renderingData);
        bool masksEverywhere = mode == MixedLightingSetup.ShadowMask && SceneLighting.shadowmaskMode == ShadowmaskMode.Shadowmask;
        cmd.SetKeyword(NBRPShaderKeywords.LightmapShadowMixing, mode == MixedLightingSetup.Subtractive || masksEverywhere);
        cmd.SetKeyword(NBRPShaderKeywords.ShadowsShadowMask, mode == MixedLightingSetup.ShadowMask);
        cmd.SetKeyword(NBRPShaderKeywords.MixedLightingSubtractive, mode == MixedLightingSetup.Subtractive);
        cmd.SetKeyword(NBRPShaderKeywords._DEFERRED_MIXED_LIGHTING, mode != MixedLightingSetup.None);
        return mode;
    }

    /// <summary>The first light that is baked as mixed and casts shadows decides.</summary>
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

/// <summary>How the lights of a picture are baked.</summary>
public enum MixedLightingSetup
{
    None = 0,
    ShadowMask = 1,
    Subtractive = 2,
}
