// The sky as the air makes it from the light of the sun or the moon, with the disc itself, clouds, and stars where it is dark.
@queue Background
@property texture2D _CloudMap = black // r: large shapes, g: their billows
@property float _CloudCover = 0.45
@property float _CloudSpeed = 0.0015
@property float _StarLight = 0.5
@switches STARS
#include "Camera.glsl"
#include "Time.glsl"
#include "Lights.glsl"
#include "Atmosphere.glsl"
#include "Scene.glsl"
#define PREPARES_SKY
uniform vec4 SkyLuminanceFactor;
uniform vec4 Light0Illuminance;
uniform vec4 AtmosphereLightDiscLuminance;
uniform float AtmosphereLightDiscCosHalfApexAngle;
uniform int SourceDiskEnabled;

#ifdef VERTEX
flat out vec3 disc;
flat out vec3 cloudSun; // what clouds get from the sun, and from the sky around them
flat out vec3 cloudShade;

void PrepareSky()
{
    vec3 toSun = _MainLightPosition.xyz;
    vec3 light = AtmosphereLightDiscLuminance.rgb * Transmittance(BottomRadiusKm + 0.01, toSun.y);
    // Brighter light would be too much for the picture, and for what shines around it.
    disc = light * min(1.0, 60.0 / max(max(light.r, light.g), max(light.b, 1e-6)));
    cloudSun = Light0Illuminance.rgb * SkyLuminanceFactor.rgb * Transmittance(BottomRadiusKm + 1.5, toSun.y) / Pi;
    vec3 above = SkyLight(vec3(0.0, 1.0, 0.0), toSun) + SkyLight(normalize(vec3(-toSun.x, 0.3, -toSun.z)), toSun)
        + SkyLight(normalize(vec3(toSun.x, 0.3, toSun.z) + 1e-4), toSun);
    cloudShade = above / 3.0 * SkyLuminanceFactor.rgb;
}
#else
flat in vec3 disc;
flat in vec3 cloudSun;
flat in vec3 cloudShade;

float Thickness(vec2 at)
{
    vec2 turned = mat2(0.8, 0.6, -0.6, 0.8) * at;
    return texture(_CloudMap, at).r * 0.75 + texture(_CloudMap, turned * 3.7 + 0.3).g * 0.25;
}

vec3 Stars(vec3 way)
{
    vec3 cell = floor(way * 90.0);
    vec3 random = fract(sin(vec3(dot(cell, vec3(12.98, 78.23, 37.71)), dot(cell, vec3(39.34, 11.13, 83.15)),
        dot(cell, vec3(73.15, 52.23, 9.15)))) * 43758.5453);
    if (random.x > 0.08)
        return vec3(0.0);
    vec3 star = normalize(cell + 0.3 + 0.4 * random.yzx);
    vec3 beside = way - star;
    float light = exp(-dot(beside, beside) * 9e5);
    return mix(vec3(1.0, 0.8, 0.6), vec3(0.7, 0.85, 1.0), random.y) * (light * random.z * random.z * _StarLight);
}

vec3 SkyColor(vec3 way)
{
    vec3 toSun = _MainLightPosition.xyz;
    vec3 sky = SkyLight(way, toSun) * SkyLuminanceFactor.rgb;
    float near = dot(way, toSun);
    float edge = AtmosphereLightDiscCosHalfApexAngle;
    float shown = float(SourceDiskEnabled) * smoothstep(edge - (1.0 - edge) * 0.2, edge, near) * smoothstep(-0.005, 0.0, way.y);
    sky += disc * shown;
    if (STARS)
        sky += Stars(way) * (smoothstep(0.0, 0.2, way.y) * smoothstep(0.25, 0.02, dot(sky, vec3(0.3, 0.6, 0.1))));

    // Clouds lie on a flat ceiling: near the horizon they draw together and fade into the air before them.
    float up = max(way.y, 0.0);
    vec2 at = way.xz / (up + 0.15) * 0.21 + _Time.y * _CloudSpeed;
    float cover = mix(_CloudCover, 1.1, g_SceneRain);
    float thick = Thickness(at);
    float beyond = Thickness(at + toSun.xz * 0.02);
    float cloud = smoothstep(1.0 - cover, 1.35 - cover, thick) * smoothstep(0.0, 0.25, up);
    // Bright where the light enters, grey underneath the thickest parts.
    float lit = clamp(0.75 + (thick - beyond) * 3.5 - (thick - 1.0 + cover) * 1.3, 0.05, 1.0) * (1.0 - 0.8 * g_SceneRain);
    vec3 white = cloudShade + cloudSun * (0.65 * lit + 0.4 * pow(max(near, 0.0), 12.0) * (1.0 - cloud));
    return mix(sky, white, cloud * 0.95);
}
#endif

@include "Sky.glsl"
