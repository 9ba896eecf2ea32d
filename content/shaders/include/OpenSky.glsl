// Determines where rain falls.
#include "Scene.glsl"
uniform sampler2DShadow _OpenSkyMap; // the depth map of the scene from above

// Returns 1 where rain falls, and 0 under roofs and water.
float UnderOpenSky(vec3 position)
{
    vec3 mapPosition = (position - g_OpenSky.xyz).xzy * vec3(g_OpenSky.ww, -0.005) + vec3(0.5, 0.5, -0.002);
    float open = textureLod(_OpenSkyMap, mapPosition, 0.0);
    return (mapPosition.xy == clamp(mapPosition.xy, 0.0, 1.0) ? open : 1.0)
        * clamp((position.y - g_WaterLevel) * 10.0, 0.0, 1.0);
}
