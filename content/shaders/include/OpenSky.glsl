// Where the rain falls.
#include "Scene.glsl"
uniform sampler2DShadow _OpenSkyMap; // the scene from above

// 0 under a roof and under water, 1 where the rain falls.
float UnderOpenSky(vec3 position)
{
    vec3 place = (position - g_OpenSky.xyz).xzy * vec3(g_OpenSky.ww, -0.005) + vec3(0.5, 0.5, -0.002);
    float open = textureLod(_OpenSkyMap, place, 0.0);
    return (place.xy == clamp(place.xy, 0.0, 1.0) ? open : 1.0) * clamp((position.y - g_WaterLevel) * 10.0, 0.0, 1.0);
}
