/*
 * Gathers the active volume settings and records them as global shader values for the passes that
 * follow. AddRenderPasses first updates the main light directly, then adds one pass: SetUp
 * prepares the static background texture if the camera uses one, and Render records the values.
 * Render starts from the defaults and lets active volumes overwrite them, so an inactive volume
 * falls back to the defaults. The three drift accumulators are shared by all instances and carry
 * the motion from frame to frame.
 */
using Engine;
using Engine.Rendering;
using VOSK.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Sets the global shader parameters of the scene early in each frame. They come from the volume settings
/// <see cref="SceneSetting"/>, <see cref="SceneDaytime"/>, <see cref="SceneWeather"/> and <see cref="SceneWater"/>.
/// </summary>
[ScriptApi]
public sealed partial class RenderFeatureSetting : INBRPRenderFeature
{
    // These keywords let shaders skip disabled effects.
    const string HasCover = "_SCENE_COVER";
    const string HasActorAmbient = "_FIGURE_AMBIENT";
    const string HasActorShadows = "_FIGURE_SHADOWS";

    // Static, so that the wind and the water move continuously when a camera changes its configuration.
    static DriftAccumulator windDrift;
    static DriftAccumulator waterDrift;
    static DriftAccumulator waveDrift;

    /// <summary>
    /// Kept as a field because converting the instance method to a delegate on each call would
    /// allocate a new object every frame.
    /// </summary>
    readonly RenderFunc<DummyData> render;

    public RenderFeatureSetting() => render = Render;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // Runs here and not in Render, since other passes may already use the light while they are
        // being set up.
        SetMainLightParamters(graph.FrameData.lightData);
        graph.AddRenderPass(name, (int)DInjectPoint.RenderSceneSetting, SetUp, render);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        // The result of this pass is global shader state, not a texture that a later pass declares
        // as an input, so the graph could otherwise take it for unused.
        ctx.pass.AvoidCull = true;
        AddtionlaCameraData camera = ctx.graph.FrameData.addtionalCameraData;
        if (!camera.useStaticBackground)
            return;
        // The frame may be upscaled before it is stored.
        float scale = ctx.graph.GetActiveRenderFeature<RenderFeatureFSR>()?.Scale ?? 1f;
        ctx.graph.StaticBackgroundBuffer = ctx.graph.CreateTexture(
            RTNameConst.StaticBackgroundBuffer,
            ctx.graph.GetDescription(scale),
            global: true
        );
        // At another scale, a new texture is created, which has no content yet.
        camera.hasStaticBackground &= ctx.graph.Resources.GetRenderTexture(ctx.graph.StaticBackgroundBuffer) is not null;
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        VolumeStack volumes = VolumeManager.stack;
        SceneSetting setting = volumes.GetComponent<SceneSetting>();
        SceneWeather weather = volumes.GetComponent<SceneWeather>();
        SceneWater water = volumes.GetComponent<SceneWater>();
        // Must stay ahead of the volume values below, which it would otherwise overwrite.
        GlobalShaderID.SetDefaultValues(ctx.cmd);
        // Keywords stay on until they are turned off, and the code that enables these three is
        // skipped for some settings and scene types.
        ctx.cmd.DisableKeyword(GlobalShaderID.useSceneMacroKeyword);
        ctx.cmd.DisableKeyword(HasActorAmbient);
        ctx.cmd.DisableKeyword(HasActorShadows);
        ctx.cmd.SetKeyword(HasCover, setting.IsActive() && weather.IsActive());
        if (setting.IsActive())
        {
            SetSceneParameters(ctx.cmd, setting);
            if (HasDaytime(ctx.graph.FrameData.lightData))
                ctx.cmd.SetGlobalFloat(
                    GlobalShaderID.emissionBuilding,
                    volumes.GetComponent<SceneDaytime>().emissionBuilding.value
                );
            if (weather.IsActive())
                SetWeather(ctx.cmd, weather);
        }
        // Independent of SceneSetting, unlike the weather, so water also works in a scene without
        // it.
        if (water.IsActive())
            SetWater(ctx.cmd, water);
        // Comes last so that it includes the advances made by SetWeather and SetWater in this
        // call. The drift of an inactive volume is not advanced.
        ctx.cmd.SetGlobalVector(GlobalShaderID.sceneTime, new(windDrift.Value, waterDrift.Value, waveDrift.Value, 0f));
    }

    static void SetSceneParameters(CommandBuffer cmd, SceneSetting setting)
    {
        // The heights are passed as reciprocals: a maximum tree height of 20 becomes 0.05. They
        // must be above 0, because the float division would give infinity.
        cmd.SetGlobalVector(
            GlobalShaderID.sceneFlora,
            new(
                1f / setting.treeMaximumHeight.value,
                1f / setting.grassMaximumHeight.value,
                setting.grassWindFrequency.value,
                setting.scatterExponent.value
            )
        );
        cmd.SetGlobalFloat(GlobalShaderID.dynamicRealtimeShadowIntensity, setting.realtimeShadowIntensity.value);
        SetCharacterAmbient(cmd, setting);
        // What a scene type does not set stays at its default: HDStage keeps the black character
        // light, and Detail keeps the default dimensions.
        switch ((SceneType)setting.sceneType.value)
        {
            case SceneType.Detail:
                SetCharacterLight(cmd, setting);
                break;
            case SceneType.World:
                SetMacroMap(cmd, setting);
                SetCharacterLight(cmd, setting);
                cmd.SetGlobalVector(GlobalShaderID.sceneDimensions, setting.sceneDimensions.value);
                break;
            case SceneType.HDStage:
                SetStageShadows(cmd, setting);
                break;
        }
    }

    static void SetMacroMap(CommandBuffer cmd, SceneSetting setting)
    {
        // Without a usable 2D texture the keyword stays off and the default parameters remain.
        if (setting.sceneMacroMap.value is not Texture2D map || !map.Exists())
            return;
        cmd.EnableKeyword(GlobalShaderID.useSceneMacroKeyword);
        cmd.SetGlobalTexture(GlobalShaderID.sceneMacroMap, map);
        cmd.SetGlobalVector(
            GlobalShaderID.sceneMacroParams,
            new(setting.sceneMacroMapScale.value, setting.sceneMacroMapFactor.value, 0f, 0f)
        );
    }

    static void SetWeather(CommandBuffer cmd, SceneWeather weather)
    {
        float speed = weather.windSpeed.value;
        Vector2 direction = weather.windDirection.value;
        // Strength does not grow evenly with speed: 0.5 gives 0.5 * 0.83 = 0.415, squared about
        // 0.17, while 1 gives 0.33, squared about 0.11. The peak is at 0.665. Squaring also keeps
        // the result from being negative above 1.33.
        float strength = speed * (1.33f - speed);
        windDrift.Advance(2f * speed);
        cmd.SetGlobalVector(GlobalShaderID.sceneWind, new(direction.x, direction.y, speed, strength * strength));
        // Scaled by the blend factor so that rain fades with the volume: a precipitation of 0.8 at
        // half blend gives 0.4.
        cmd.SetGlobalFloat(GlobalShaderID.sceneRain, weather.precipitation.value * weather.isActive.blendFactor);
        // The lake is the object with the reflection plane.
        Transform? reflectionPlane = SceneObject.FindWithTag(RenderFeatureSSPR.SSPRTagName)?.transform;
        // Accepts a tilt of up to about 8 degrees, since cos(8°) is about 0.99. A single height
        // cannot describe a steeper plane, and one that faces down fails too.
        bool isHorizontal = reflectionPlane is not null && reflectionPlane.up.y > 0.99f;
        cmd.SetGlobalFloat(GlobalShaderID.waterLevel, isHorizontal ? reflectionPlane!.position.y : -1e9f);
        cmd.SetGlobalFloat(GlobalShaderID.sceneCover, weather.isActive.blendFactor);
        cmd.SetGlobalColor(
            GlobalShaderID.sceneObjectCover,
            weather.sceneObjectCoverColor.value.linear with
            {
                a = weather.sceneObjectCoverRoughness.value,
            }
        );
    }

    static void SetWater(CommandBuffer cmd, SceneWater water)
    {
        // This direction belongs to SceneWater and is separate from the one that SceneDaytime
        // gives to the main light.
        Vector3 sunDirection = water.sunDirection.value;
        cmd.SetGlobalColor(GlobalShaderID.waterColorDepth, water.waterColor.value.linear);
        cmd.SetGlobalColor(GlobalShaderID.waterColorShore, water.shoreColor.value.linear);
        cmd.SetGlobalVector(
            GlobalShaderID.waterParams1,
            new(water.waterDepth.value, water.waterOpacity.value, water.waterDensity.value, water.specular.value)
        );
        cmd.SetGlobalVector(
            GlobalShaderID.waterParams2,
            new(sunDirection.x, sunDirection.y, sunDirection.z, water.roughness.value)
        );
        cmd.SetGlobalVector(
            GlobalShaderID.waveParams1,
            new(water.waveDepth.value, water.waveHeight.value, water.waveSteps.value, water.waveOpacity.value)
        );
        cmd.SetGlobalVector(
            GlobalShaderID.waveParams2,
            new(water.sprayDepth.value, water.sprayFactor.value, water.sprayExponent.value, 0f)
        );
        // Advancing only changes the accumulators. The shaders see the new values through
        // sceneTime, which Render writes after this method.
        waterDrift.Advance(water.waterMotion.value);
        waveDrift.Advance(water.waveSpeed.value);
    }
}
