/*
 * Supplies the material with the settings for fog of war, cloud shadows, sharpening, alpha and the
 * debug overlay. SetWarFog, SetSharpening, SetAlpha and SetDebugTexture only prepare the final
 * blit, which Render issues after them. Clouds have passes of their own: RenderClouds draws their
 * shadows and leaves them enabled for later draws until EndClouds disables them. TerrainTexture
 * fetches the fog mask and the debug texture from delegates during setup, and Data carries them to
 * Render. The drift of the noise layers is static, so all instances share it.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Effects on the terrain. All parameters are set in each frame, so disabled effects leave no values behind.
public sealed partial class DRenderFeatureUberPostEffect
{
    // The movement of the two cloud layers and the two fog-of-war layers.
    static DriftAccumulator cloudDrift0;
    static DriftAccumulator cloudDrift1;
    /// <summary>
    /// Only advanced in SetWarFog while there is a mask.
    /// </summary>
    static DriftAccumulator fogDrift0;
    static DriftAccumulator fogDrift1;

    static void SetWarFog(Material material, in TerrainTexture mask)
    {
        material.SetKeyword(UberPostKeyWord.FOG_OF_WAR, mask.HasTexture);
        // Also set when there is no mask, so that the material does not keep a reference to an old
        // one.
        material.SetTexture(UberPostShaderID._WarFogMaskId, mask.Texture);
        if (!mask.HasTexture)
            return;
        WarFog fog = VolumeManager.stack.GetComponent<WarFog>();
        material.SetVector(UberPostShaderID._SceneDimensionId, mask.Area);
        // The colors are passed as plain vectors, so the conversion to linear values is done here.
        material.SetVector(UberPostShaderID._ColorLId, fog.color0.value.linear);
        material.SetVector(UberPostShaderID._ColorHId, fog.color1.value.linear);
        material.SetTexture(UberPostShaderID._NoiseMapId, fog.fogTexture.value);
        material.SetVector(
            UberPostShaderID._FWNoiseParam0Id,
            new(fog.noiseScale0.value, fog.noiseSpeed0.value, fog.noiseScale1.value, fog.noiseSpeed1.value)
        );
        material.SetVector(
            UberPostShaderID._FWNoiseParam1Id,
            new(fog.noiseDarken.value, fog.maskSmoothness.value, fog.radialBorderFactor.value, fog.radialBorderExponent.value)
        );
        // The shader receives the accumulated offset in addition to the speed. An offset that
        // grows step by step does not jump when the speed changes, unlike time multiplied by
        // speed.
        material.SetVector(
            UberPostShaderID._FWNoiseDriftId,
            new(fogDrift0.Advance(fog.noiseSpeed0.value), fogDrift1.Advance(fog.noiseSpeed1.value), 0f, 0f)
        );
    }

    /// <summary>
    /// AddRenderPasses adds both cloud passes only if this is true. RenderClouds therefore uses the
    /// noise map without checking it again.
    /// </summary>
    static bool HasCloudShadows =>
        VolumeManager.stack.GetComponent<SceneWeather>() is { m_CloudShadow.blendFactor: > 0f } weather
        && weather.IsActive()
        && weather.m_NoiseMap.value.Exists();

    static void SetUpClouds(PassSetUpContext ctx, ref DummyData data)
    {
        // Depth is the only input. The shadows are drawn directly onto the existing picture in
        // PrePassOut, so no copy of it is needed.
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
    }

    void RenderClouds(PassRenderContext ctx, ref DummyData data)
    {
        SceneWeather weather = VolumeManager.stack.GetComponent<SceneWeather>();
        Material material = m_Mat!;
        Vector4 scalesAndSpeeds = new(
            weather.m_NoiseScale0.value,
            weather.m_NoiseSpeed0.value,
            weather.m_NoiseScale1.value,
            weather.m_NoiseSpeed1.value
        );
        // Both blend factors scale the opacity, so the shadows fade with the weather: an opacity
        // of 0.8 with two factors of 0.5 results in 0.2.
        Vector4 shadowParams = new(
            weather.m_NoiseCover.value,
            weather.m_NoiseOpacity.value * weather.isActive.blendFactor * weather.m_CloudShadow.blendFactor,
            weather.m_NoiseSoftness.value,
            0f
        );
        // Advanced once and stored, because the material and CloudShadows.Enable both need the
        // same offsets. A second call would move the layers again.
        Vector4 drift = new(cloudDrift0.Advance(scalesAndSpeeds.y), cloudDrift1.Advance(scalesAndSpeeds.w), 0f, 0f);
        material.SetTexture(UberPostShaderID._CloudNoiseMap, weather.m_NoiseMap.value);
        material.SetVector(UberPostShaderID._NoiseParams0, scalesAndSpeeds);
        material.SetVector(UberPostShaderID._NoiseParams1, shadowParams);
        material.SetVector(UberPostShaderID._NoiseDriftId, drift);
        material.SetFloat(UberPostShaderID._FadeInFogId, weather.m_FadeInFog.value);
        material.SetVector(
            UberPostShaderID._SceneFogId,
            new(
                weather.fogDepthStart.value,
                weather.fogDepthDensity.value,
                weather.fogHeightStart.value,
                weather.fogHeightDensity.value
            )
        );
        NBRPDrawUtils.DrawFullScreen(ctx, material, 1);
        // Objects drawn later receive the same noise, scales and offsets, so their shadows line up
        // with those just drawn. Here, the offsets take the place of the speeds.
        CloudShadows.Enable(
            ctx.cmd,
            weather.m_NoiseMap.value!,
            new(scalesAndSpeeds.x, scalesAndSpeeds.z, drift.x, drift.y),
            shadowParams
        );
    }

    /// <summary>
    /// The end pass declares no textures, so the graph could remove it as unused. The cloud shadows
    /// would then remain enabled.
    /// </summary>
    static void PreventCulling(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    /// <summary>Disables cloud shadows for everything that is drawn over the finished scene, such as the UI.</summary>
    static void EndClouds(PassRenderContext ctx, ref DummyData data) => CloudShadows.Disable(ctx.cmd);

    static void SetSharpening(Material material, NBRPRenderGraph graph)
    {
        Sharpening sharpening = VolumeManager.stack.GetComponent<Sharpening>();
        CameraData camera = graph.FrameData.cameraData;
        bool isSimple = sharpening.mode.value == SharpeningMode.Simple;
        // Each mode has its own strength. In the mode RCAS with an RCASIntensity of 0, both
        // keywords are off, even if intensity is 2.
        bool isEnabled = (isSimple ? sharpening.intensity.value : sharpening.RCASIntensity.value) > 0f;
        material.SetKeyword(UberPostKeyWord.SHARPEN_SIMPLE, isEnabled && isSimple);
        material.SetKeyword(UberPostKeyWord.SHARPEN_RCAS, isEnabled && !isSimple);
        // Distances as fractions of the frame: 1000 x 500 pixels result in (0, 0.008, 0.001,
        // 0.002).
        material.SetVector(
            UberPostShaderID.u_Con3,
            new(0f, 4f / camera.pixelHeight, 1f / camera.pixelWidth, 1f / camera.pixelHeight)
        );
        material.SetFloat(UberPostShaderID.u_FsrRCASLimit, sharpening.RCASIntensity.value);
        material.SetFloat(UberPostShaderID.u_Sharpness, sharpening.intensity.value);
        material.SetFloat(UberPostShaderID.u_MaxLum, sharpening.maxLum.value);
        material.SetFloat(UberPostShaderID.u_MinLum, sharpening.minLum.value);
        material.SetFloat(UberPostShaderID.u_Step, sharpening.step.value);
    }

    void SetAlpha(Material material)
    {
        Bloom bloom = VolumeManager.stack.GetComponent<Bloom>();
        material.SetKeyword(UberPostKeyWord.USE_BLOOM_ALPHA, bloom.useBloomAlpha.value);
        material.SetFloat(UberPostShaderID._AlphaIntensityId, bloom.bloomAlplaIntensity.value);
        material.SetFloat(UberPostShaderID._OriginIntensityId, bloom.bloomOriginColorIntensity.value);
        // This switch belongs to the feature, whereas the other alpha settings come from the bloom
        // volume, which is read even if no bloom feature is active.
        material.SetInt(UberPostShaderID._UseAlpah, use_alpha ? 1 : 0);
    }

    void SetDebugTexture(PassRenderContext ctx, Material material, in TerrainTexture debugTexture)
    {
        material.SetKeyword(UberPostKeyWord.DEBUG_PATH_FINDING, debugTexture.HasTexture);
        if (!debugTexture.HasTexture)
            return;
        Texture texture = debugTexture.Texture!;
        // The copy has the size of the source and is only created again when that changes. Its
        // format is fixed, so the source needs a format that CopyTexture can copy to
        // R8G8B8A8_UNorm.
        RenderTexture copy = GetDebugRenderTexture(texture.width, texture.height);
        ctx.cmd.CopyTexture(texture, copy);
        material.SetTexture(UberPostShaderID._DebugPathFindingTexId, copy);
        material.SetVector(UberPostShaderID._DebugSceneParam, debugTexture.Area);
        material.SetVector(UberPostShaderID._TexExtend, new(texture.width, texture.height, 0f, 0f));
    }

    /// <summary>
    /// A texture that is projected onto the terrain, and the area that it covers: x, z, width and depth in world units.
    /// </summary>
    readonly record struct TerrainTexture(Texture? Texture, Vector4 Area)
    {
        /// <summary>
        /// False for the default value, which the factory methods return when there is nothing to
        /// project.
        /// </summary>
        public bool HasTexture => Texture.Exists();

        public static TerrainTexture CreateForWarFog()
        {
            // The delegate is not called while the fog is inactive, so no mask is requested in
            // vain.
            if (
                NBRPRenderConfigSetting.SetFogTexture is not { } getTexture
                || !VolumeManager.stack.GetComponent<WarFog>().IsActive()
            )
                return default;
            Texture2D? mask = getTexture(out float minX, out float minZ, out float maxX, out float maxZ);
            // The corners become an origin and a size: (-50, 20) and (150, 120) result in (-50,
            // 20, 200, 100). If the mask is null, the area is still filled in, but HasTexture is
            // false.
            return new(mask, new(minX, minZ, maxX - minX, maxZ - minZ));
        }

        public static TerrainTexture CreateForDebugging()
        {
            // No volume setting is involved: the overlay is shown as long as a delegate is
            // assigned and returns a texture.
            if (NBRPRenderConfigSetting.SetDebugTexture is not { } getTexture)
                return default;
            Texture? texture = getTexture(out float minX, out float minZ, out float maxX, out float maxZ);
            return new(texture, new(minX, minZ, maxX - minX, maxZ - minZ));
        }
    }
}
