/*
 * Turns shader property names into IDs once and records defaults for many of them.
 * SetDefaultValues must come before the volume settings in the command buffer, as in
 * RenderFeatureSetting.Render, because later commands overwrite earlier ones. Global shader state
 * outlives a frame, so the defaults also remove what an earlier camera or scene left behind. The
 * fog properties, the water level, the scene time and the macro map with its keyword get no
 * default here.
 */
using Engine;
using Engine.Rendering;

namespace VOSK.Rendering;

/// <summary>
/// The IDs of the global shader properties that describe the scene. Most of them are declared in
/// content/shaders/include/Scene.glsl. <see cref="NimbraRenderer.RenderFeatureSetting"/> sets them early in each frame.
/// </summary>
public static class GlobalShaderID
{
    public static readonly int dynamicRealtimeShadowIntensity = Shader.PropertyToID("g_DynamicRealtimeShadowIntensity");

    public static readonly int fogSkyboxTexture = Shader.PropertyToID("_SkyboxCubemap");
    public static readonly int fogVolume0Color = Shader.PropertyToID("_FogVolume0Color");
    public static readonly int fogVolume0Origin = Shader.PropertyToID("_FogVolume0Origin");
    public static readonly int fogVolume1Color = Shader.PropertyToID("_FogVolume1Color");
    public static readonly int fogVolume1Origin = Shader.PropertyToID("_FogVolume1Origin");
    public static readonly int fogVolume2Color = Shader.PropertyToID("_FogVolume2Color");
    public static readonly int fogVolume2Origin = Shader.PropertyToID("_FogVolume2Origin");
    public static readonly int fogParams = Shader.PropertyToID("g_SceneFog");
    public static readonly int fogColor = Shader.PropertyToID("g_SceneFogColor");
    public static readonly int fogInscatterColor = Shader.PropertyToID("g_FogInscatterColor");
    public static readonly int fogInscatterVector = Shader.PropertyToID("g_FogInscatterVector");

    public static readonly int waterColorDepth = Shader.PropertyToID("g_WaterColorDepth");
    public static readonly int waterColorShore = Shader.PropertyToID("g_WaterColorShore");
    public static readonly int waterParams1 = Shader.PropertyToID("g_WaterParams1");
    /// <summary>
    /// The sun direction for the water is in xyz and the roughness in w, so the default (-1, 0, 0,
    /// 0.2) is a horizontal unit vector with a roughness of 0.2.
    /// </summary>
    public static readonly int waterParams2 = Shader.PropertyToID("g_WaterParams2");
    public static readonly int waveParams1 = Shader.PropertyToID("g_WaveParams1");
    public static readonly int waveParams2 = Shader.PropertyToID("g_WaveParams2");

    /// <summary>
    /// Packed as direction (xy), speed (z) and squared strength (w), which SetWeather derives from
    /// the speed.
    /// </summary>
    public static readonly int sceneWind = Shader.PropertyToID("g_SceneWind");
    public static readonly int sceneFlora = Shader.PropertyToID("g_SceneFlora");
    public static readonly int sceneRain = Shader.PropertyToID("g_SceneRain");
    /// <summary>
    /// The height of the horizontal reflection plane, or -1e9 without one, which puts the water far
    /// below the scene.
    /// </summary>
    public static readonly int waterLevel = Shader.PropertyToID("g_WaterLevel");
    /// <summary>
    /// Holds the accumulated drifts of wind, water and waves in xyz, not a clock time.
    /// </summary>
    public static readonly int sceneTime = Shader.PropertyToID("g_SceneTime");
    public static readonly int sceneDimensions = Shader.PropertyToID("g_SceneDimensions");
    public static readonly int sceneIndirectAO = Shader.PropertyToID("g_SceneIndirectAO");
    public static readonly int emissionBuilding = Shader.PropertyToID("g_EmissionBuilding");
    public static readonly int sceneMacroMap = Shader.PropertyToID("_SceneMacroMap");
    public static readonly int sceneMacroParams = Shader.PropertyToID("g_SceneMacroMapParams");
    public static readonly int sceneCover = Shader.PropertyToID("g_SceneCover");
    /// <summary>
    /// The alpha channel carries the roughness of the cover, not an opacity.
    /// </summary>
    public static readonly int sceneObjectCover = Shader.PropertyToID("g_SceneObjectCover");
    /// <summary>
    /// A keyword name, not a property ID. It guards sceneMacroMap, which is bound only if a map
    /// exists.
    /// </summary>
    public static readonly string useSceneMacroKeyword = "SCENE_MACRO_MAP";

    public static readonly int globalShadowDensity = Shader.PropertyToID("g_ShadowDensity");
    public static readonly int metallicShadowDensity = Shader.PropertyToID("g_MetallicShadowDensity");
    public static readonly int skinShadowDensity = Shader.PropertyToID("g_SkinShadowGlobalIntensity");
    public static readonly int actorDiffuseIntensityGI = Shader.PropertyToID("g_ActorDiffuseIntensityGI");
    public static readonly string useBlendSpecCubeKeyword = "USE_BLEND_REFLECT_SPEC_CUBEMAP";
    public static readonly int blendSpecCubeWeightActor = Shader.PropertyToID("g_ActorBlendSpecCubemapWeight");
    public static readonly int blendSpecCubeExposureActor = Shader.PropertyToID("g_ActorBlendSpecCubemapExposure");
    public static readonly int blendSpecCubeActor = Shader.PropertyToID("g_ActorBlendSpecCubemap");
    public static readonly int customLightColorActor = Shader.PropertyToID("g_CustomLightColorActor");
    public static readonly int customLightAttenuationActor = Shader.PropertyToID("g_CustomLightAttenuationActor");
    public static readonly int reflectRotateMatrixActor = Shader.PropertyToID("g_ActorReflectRotateMatrix");
    public static readonly int actorIsUseCustomGI = Shader.PropertyToID("g_ActorIsUseCustomGI");
    public static readonly int actorCustomDiffuseGI = Shader.PropertyToID("g_ActorCustomDiffuseGI");
    public static readonly int actorCustomSpecularGI = Shader.PropertyToID("g_ActorCustomSpecularGI");

    /// <summary>
    /// Records commands without executing them, so the values take effect when the buffer runs. A
    /// property that is written only under a condition needs a default here, or it keeps its last
    /// value after the condition ends.
    /// </summary>
    public static void SetDefaultValues(CommandBuffer commandBuffer)
    {
        commandBuffer.SetGlobalFloat(dynamicRealtimeShadowIntensity, 1f);
        commandBuffer.SetGlobalFloat(sceneRain, 0f);
        commandBuffer.SetGlobalVector(sceneWind, new(1f, 0f, 0.1f, 0f));
        // The first two are reciprocal heights, as in SetSceneParameters: 5 means a maximum tree
        // height of 1 / 5 = 0.2, and 1 a maximum grass height of 1.
        commandBuffer.SetGlobalVector(sceneFlora, new(5f, 1f, 0.1f, 0.6f));
        commandBuffer.SetGlobalVector(sceneIndirectAO, new(0f, 1f, 0f, 1f));
        commandBuffer.SetGlobalVector(sceneDimensions, new(0f, 0f, 2048f, 2048f));
        commandBuffer.SetGlobalFloat(sceneCover, 0f);
        commandBuffer.SetGlobalColor(sceneObjectCover, Color.gray);
        commandBuffer.SetGlobalVector(sceneMacroParams, new(0.1f, 0.1f, 0f, 0f));
        commandBuffer.SetGlobalFloat(emissionBuilding, 0f);
        commandBuffer.SetGlobalFloat(actorIsUseCustomGI, 0f);
        commandBuffer.SetGlobalColor(actorCustomDiffuseGI, Color.black);
        commandBuffer.SetGlobalColor(actorCustomSpecularGI, Color.black);
        // Passed on as it is, whereas SetWater converts its colors with linear first, so a color
        // picked in gamma space must be converted before it is entered here.
        commandBuffer.SetGlobalColor(waterColorDepth, new(0.002f, 0.006f, 0.018f));
        commandBuffer.SetGlobalColor(waterColorShore, new(0.12f, 0.25f, 0.27f));
        commandBuffer.SetGlobalVector(waterParams1, new(3f, 2.5f, 1f, 0.02f));
        commandBuffer.SetGlobalVector(waterParams2, new(-1f, 0f, 0f, 0.2f));
        commandBuffer.SetGlobalVector(waveParams1, new(0.45f, 0.125f, 1.5f, 0.33f));
        commandBuffer.SetGlobalVector(waveParams2, new(0.5f, 2f, 1f, 0f));
        commandBuffer.SetGlobalFloat(actorDiffuseIntensityGI, 1f);
        commandBuffer.SetGlobalFloat(blendSpecCubeWeightActor, 0f);
        commandBuffer.SetGlobalFloat(blendSpecCubeExposureActor, 1f);
        // Goes with the weight of 0 above. SetCharacterAmbient turns the keyword on again,
        // together with weight, exposure and texture, if there is a cubemap.
        commandBuffer.DisableKeyword(useBlendSpecCubeKeyword);
        // Black keeps the character light dark until SetCharacterLight gives it a color and an
        // attenuation.
        commandBuffer.SetGlobalColor(customLightColorActor, Color.black);
        commandBuffer.SetGlobalFloat(globalShadowDensity, 1f);
        commandBuffer.SetGlobalFloat(metallicShadowDensity, 0.75f);
        commandBuffer.SetGlobalFloat(skinShadowDensity, 0.75f);
        commandBuffer.SetGlobalMatrix(reflectRotateMatrixActor, Matrix4x4.identity);
    }
}
