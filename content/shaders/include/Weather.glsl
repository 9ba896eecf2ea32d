// The effects of weather on surfaces and plants. Include Surface.glsl first.
#include "OpenSky.glsl"

// Adds patches of moss, dust or snow to surfaces that face up. amount: how much of it the material holds.
void Cover(inout Surface s, float amount, vec3 position)
{
    if (!_SCENE_COVER)
        return;
    vec2 p = position.xz + position.y;
    float patches = 0.5 + 0.25 * (sin(p.x * 1.9 + 1.3 * sin(p.y * 1.3)) + sin(p.y * 2.7 + 1.7 * sin(p.x * 0.8)));
    // It gathers in hollows, which are dark in the texture.
    float hollow = 1.0 - min(dot(s.albedo, vec3(0.6, 1.0, 0.4)), 1.0);
    float edge = 1.0 - amount * g_SceneCover;
    float coverage = smoothstep(edge, edge + 0.35, patches * 0.6 + hollow * 0.4) * smoothstep(0.3, 0.7, s.normal.y);
    s.albedo = mix(s.albedo, g_SceneObjectCover.rgb * (0.7 + 0.6 * hollow), coverage * 0.9);
    s.smoothness = mix(s.smoothness, 1.0 - g_SceneObjectCover.a, coverage);
    s.metallic *= 1.0 - coverage;
}

// Makes a surface wet: rain darkens rough surfaces, such as grass and soil, and makes the others shiny.
void Wet(inout Surface s, vec3 position)
{
    float wet = g_SceneRain * UnderOpenSky(position) * smoothstep(-0.4, 0.5, s.normal.y);
    float film = smoothstep(0.1, 0.5, s.smoothness);
    s.albedo *= 1.0 - 0.35 * wet * (1.0 - s.smoothness) * (1.0 - s.metallic);
    s.smoothness = mix(s.smoothness, min(s.smoothness + 0.45, 0.9), wet * film);
}

#ifdef VERTEX
// Moves a vertex of a plant in the wind: the plant leans in gusts, and its leaves tremble.
// foot: the position of the plant. rigidity: 1 / the height from which the plant moves freely.
vec3 ApplyWind(vec3 position, vec3 foot, float rigidity, float tremble)
{
    float height = max(position.y - foot.y, 0.0);
    float free = min(height * rigidity, 1.0);
    vec2 direction = g_SceneWind.xy * inversesqrt(max(dot(g_SceneWind.xy, g_SceneWind.xy), 1e-6));
    float gust = 0.55 + 0.3 * sin(g_SceneTime.x * 1.3 - dot(foot.xz, direction) * 0.12)
        + 0.15 * sin(g_SceneTime.x * 3.1 + foot.x + foot.z);
    vec3 lean = vec3(direction.x, -0.2 * free, direction.y) * (gust * g_SceneWind.w * free * free / rigidity * 0.7);
    vec3 leaves = sin(g_SceneTime.x * vec3(5.3, 6.1, 4.7) * tremble + position.zxy * 1.7);
    return position + lean + leaves * (0.25 * sqrt(g_SceneWind.w) * 0.3 * min(height, 1.0));
}
#endif
