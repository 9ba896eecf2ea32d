/*
 * Writes the daytime settings into the main light and the ambient light, and records the lighting
 * of characters as global shader state. SetMainLightParamters changes the light objects at once,
 * while the graph is still being built. The methods that take a CommandBuffer run later, from
 * Render, and overwrite the defaults recorded there. HasDaytime serves both paths, so the sun and
 * the emission of buildings switch together.
 */
using Engine;
using Engine.Rendering;
using VOSK.Rendering;

namespace NimbraRenderer;

// The lighting by time of day, and the lighting of characters.
public sealed partial class RenderFeatureSetting
{
    /// <summary>
    /// Applies the daytime settings to the main light. This must happen before any pass reads the light, because each camera can
    /// be in a volume with different settings.
    /// </summary>
    static void SetMainLightParamters(LightData lights)
    {
        if (!HasDaytime(lights))
            return;
        SceneDaytime daytime = VolumeManager.stack.GetComponent<SceneDaytime>();
        VisibleLight visible = lights.visibleLights[lights.mainLightIndex];
        Light sun = visible.light!;
        sun.color = daytime.sunColor.value;
        sun.intensity = daytime.sunIntensity.value;
        Vector3 direction = daytime.sunDirection.value.normalized;
        // A zero vector gives no direction to look along, so the light then keeps its rotation.
        // The distance check skips the write if the light already points that way.
        if (direction != default && Vector3.Distance(direction, sun.transform.forward) > 0.00001f)
            sun.transform.forward = direction;
        // The entry in visibleLights has its own color and matrix. Both are taken again from the
        // changed light, or passes that read the entry would see the values from before.
        visible.finalColor = sun.finalColor;
        visible.localToWorldMatrix = Matrix4x4.TRS(sun.transform.position, sun.transform.rotation, Vector3.one);
        lights.visibleLights[lights.mainLightIndex] = visible;
        if (SceneLighting.ambientLight != daytime.skyColor.value)
            SceneLighting.ambientLight = daytime.skyColor.value;
    }

    /// <summary>
    /// The index is tested first because the caller uses it to access visibleLights. An active
    /// SceneDaytime is not enough: SceneSetting must be active too.
    /// </summary>
    static bool HasDaytime(LightData lights) =>
        lights.mainLightIndex >= 0
        && VolumeManager.stack.GetComponent<SceneSetting>().IsActive()
        && VolumeManager.stack.GetComponent<SceneDaytime>().IsActive();

    static void SetCharacterAmbient(CommandBuffer cmd, SceneSetting setting)
    {
        bool hasCubemap = setting.blendSpecCubemapActor.value.Exists();
        cmd.SetKeyword(GlobalShaderID.useBlendSpecCubeKeyword, hasCubemap);
        if (hasCubemap)
        {
            cmd.SetGlobalFloat(GlobalShaderID.blendSpecCubeWeightActor, setting.blendSpecCubeWeightActor.value);
            cmd.SetGlobalFloat(GlobalShaderID.blendSpecCubeExposureActor, setting.blendSpecCubeExposureActor.value);
            cmd.SetGlobalTexture(GlobalShaderID.blendSpecCubeActor, setting.blendSpecCubemapActor.value!);
        }
        // The comparison is strict: 1.2 turns the keyword on, 1 leaves it off. The intensity is
        // written in both cases.
        cmd.SetKeyword(HasActorAmbient, setting.lightProbeIntensityActor.value > 1f);
        cmd.SetGlobalFloat(GlobalShaderID.actorDiffuseIntensityGI, setting.lightProbeIntensityActor.value);
    }

    /// <summary>
    /// Sets the parameters of a spot light that only affects characters. Its position is defined in the shaders.
    /// </summary>
    static void SetCharacterLight(CommandBuffer cmd, SceneSetting setting)
    {
        // The identity matrix is enough, because it matters for the spot direction, which is
        // discarded.
        NBRPLightUtils.GetLightAttenuationAndSpotDirection(
            LightType.Spot,
            setting.customSpotRangeActor.value,
            Matrix4x4.identity,
            setting.customSpotOuterAngleActor.value,
            setting.customSpotInnerAngleActor.value,
            out Vector4 attenuation,
            out _
        );
        cmd.SetGlobalColor(GlobalShaderID.customLightColorActor, setting.customSpotColorActor.value.linear);
        cmd.SetGlobalVector(GlobalShaderID.customLightAttenuationActor, attenuation);
    }

    static void SetStageShadows(CommandBuffer cmd, SceneSetting setting)
    {
        cmd.EnableKeyword(HasActorShadows);
        cmd.SetGlobalFloat(GlobalShaderID.globalShadowDensity, setting.globalShadowDensity.value);
        cmd.SetGlobalFloat(GlobalShaderID.metallicShadowDensity, setting.metallicShadowDensity.value);
        cmd.SetGlobalFloat(GlobalShaderID.skinShadowDensity, setting.skinShadowDensity.value);
        // The angle is in degrees around the vertical axis, so 90 gives a quarter turn.
        cmd.SetGlobalMatrix(
            GlobalShaderID.reflectRotateMatrixActor,
            Matrix4x4.Rotate(Quaternion.Euler(0f, setting.reflectRotateEulerActor.value, 0f))
        );
    }
}
