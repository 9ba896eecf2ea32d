// The settings of the scene and its weather, from the volumes around the camera.
layout(std140) uniform Scene
{
    vec4 g_SceneTime; // the times of wind, water and waves; they restart at 1000 pi
    vec4 g_SceneWind; // direction as x and z, speed from 0.1 to 1, and strength
    // 1 / the height from which trees move freely, the same for grass, the speed of trembling grass, and the scattering
    // exponent.
    vec4 g_SceneFlora;
    float g_SceneRain; // the wetness of surfaces under the open sky
    float g_WaterLevel; // the height of the lake surface
    vec4 g_OpenSky; // xyz: the center and the top of the depth map from above, which covers 200 m of height; w: 1 / its width
    float g_DynamicRealtimeShadowIntensity;
    float g_EmissionBuilding; // the brightness of lit windows, from 0 to 1
    float g_SceneCover; // the amount of moss, dust or snow on surfaces
    vec4 g_SceneObjectCover; // rgb: the color of the cover, a: its roughness
    vec4 g_SceneDimensions; // the corner and the size of the terrain
    vec4 g_SceneIndirectAO;
    vec4 g_SceneMacroMapParams; // scale and strength of _SceneMacroMap

    vec4 g_WaterColorDepth;
    vec4 g_WaterColorShore;
    vec4 g_WaterParams1; // the depth of deep water, opacity, density, and reflectivity at a right angle
    vec4 g_WaterParams2; // the direction to the sun, and the roughness
    vec4 g_WaveParams1; // the depth from which waves rise, their height, steps and opacity
    vec4 g_WaveParams2; // foam: depth, strength and sharpness

    // Characters.
    float g_ShadowDensity;
    float g_MetallicShadowDensity;
    float g_SkinShadowGlobalIntensity;
    float g_ActorDiffuseIntensityGI;
    float g_ActorBlendSpecCubemapWeight;
    float g_ActorBlendSpecCubemapExposure;
    float g_ActorIsUseCustomGI;
    vec4 g_ActorCustomDiffuseGI;
    vec4 g_ActorCustomSpecularGI;
    vec4 g_CustomLightColorActor;
    vec4 g_CustomLightAttenuationActor;
    mat4 g_ActorReflectRotateMatrix;
};
