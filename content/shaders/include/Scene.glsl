// How the scene looks and what weather it has, as the volumes around the camera say.
layout(std140) uniform Scene
{
    vec4 g_SceneTime; // clocks of the wind, the water and the waves; they begin anew at a thousand times pi
    vec4 g_SceneWind; // where it blows to, x and z; its speed, 0.1 to 1; how far it bends things
    vec4 g_SceneFlora; // 1 / height from which on trees move freely, the same for grass; how fast grass trembles; scattering
    float g_SceneRain; // how wet things are under the open sky
    float g_WaterLevel; // the height of the lake: what is below lies in it
    vec4 g_OpenSky; // the middle and the upper end of the picture from above, which shows 200 m of height; 1 / its width
    float g_DynamicRealtimeShadowIntensity;
    float g_EmissionBuilding; // how brightly windows shine, 0 to 1
    float g_SceneCover; // how much of what may lie on things does
    vec4 g_SceneObjectCover; // its colour, and in alpha its roughness
    vec4 g_SceneDimensions; // where the land begins, and its size
    vec4 g_SceneIndirectAO;
    vec4 g_SceneMacroMapParams; // scale and strength of _SceneMacroMap

    vec4 g_WaterColorDepth;
    vec4 g_WaterColorShore;
    vec4 g_WaterParams1; // where it is deep, opacity, density, mirrored at right angles
    vec4 g_WaterParams2; // the way to the sun, roughness
    vec4 g_WaveParams1; // depth from which on waves rise, height, steps, opacity
    vec4 g_WaveParams2; // foam: depth, strength, sharpness

    // Figures.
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
