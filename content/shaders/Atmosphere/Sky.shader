// A sky with atmospheric scattering of sunlight or moonlight, the disc of the sun or moon, clouds, and stars where the sky is
// dark.
@queue Background
@property texture2D _CloudMap = black // r: large shapes, g: small details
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
flat out vec3 cloudSun; // the light that the clouds receive from the sun, and from the sky
flat out vec3 cloudShade;

void PrepareSky()
{
    vec3 toSun = _MainLightPosition.xyz;
    vec3 light = AtmosphereLightDiscLuminance.rgb * Transmittance(BottomRadiusKm + 0.01, toSun.y);
    // Limit the brightness to avoid excessive bloom.
    disc = light * min(1.0, 60.0 / max(max(light.r, light.g), max(light.b, 1e-6)));
    cloudSun = Light0Illuminance.rgb * SkyLuminanceFactor.rgb * Transmittance(BottomRadiusKm + 1.5, toSun.y) / Pi;
    vec3 skyLight = SkyLight(vec3(0.0, 1.0, 0.0), toSun) + SkyLight(normalize(vec3(-toSun.x, 0.3, -toSun.z)), toSun)
        + SkyLight(normalize(vec3(toSun.x, 0.3, toSun.z) + 1e-4), toSun);
    cloudShade = skyLight / 3.0 * SkyLuminanceFactor.rgb;
}
#else
flat in vec3 disc;
flat in vec3 cloudSun;
flat in vec3 cloudShade;

float Thickness(vec2 uv)
{
    vec2 rotated = mat2(0.8, 0.6, -0.6, 0.8) * uv;
    return texture(_CloudMap, uv).r * 0.75 + texture(_CloudMap, rotated * 3.7 + 0.3).g * 0.25;
}

vec3 Stars(vec3 direction)
{
    vec3 cell = floor(direction * 90.0);
    vec3 random = fract(sin(vec3(dot(cell, vec3(12.98, 78.23, 37.71)), dot(cell, vec3(39.34, 11.13, 83.15)),
        dot(cell, vec3(73.15, 52.23, 9.15)))) * 43758.5453);
    if (random.x > 0.08)
        return vec3(0.0);
    vec3 star = normalize(cell + 0.3 + 0.4 * random.yzx);
    vec3 offset = direction - star;
    float light = exp(-dot(offset, offset) * 9e5);
    return mix(vec3(1.0, 0.8, 0.6), vec3(0.7, 0.85, 1.0), random.y) * (light * random.z * random.z * _StarLight);
}

vec3 SkyColor(vec3 direction)
{
    vec3 toSun = _MainLightPosition.xyz;
    vec3 sky = SkyLight(direction, toSun) * SkyLuminanceFactor.rgb;
    float cosSun = dot(direction, toSun);
    float edge = AtmosphereLightDiscCosHalfApexAngle;
    float discVisibility = float(SourceDiskEnabled) * smoothstep(edge - (1.0 - edge) * 0.2, edge, cosSun)
        * smoothstep(-0.005, 0.0, direction.y);
    sky += disc * discVisibility;
    if (STARS)
        sky += Stars(direction) * (smoothstep(0.0, 0.2, direction.y) * smoothstep(0.25, 0.02, dot(sky, vec3(0.3, 0.6, 0.1))));

    // The clouds are on a horizontal plane. Near the horizon they get smaller and fade into the haze.
    float up = max(direction.y, 0.0);
    vec2 uv = direction.xz / (up + 0.15) * 0.21 + _Time.y * _CloudSpeed;
    float cover = mix(_CloudCover, 1.1, g_SceneRain);
    float thickness = Thickness(uv);
    float sunwardThickness = Thickness(uv + toSun.xz * 0.02);
    float cloud = smoothstep(1.0 - cover, 1.35 - cover, thickness) * smoothstep(0.0, 0.25, up);
    // The clouds are bright on the side of the sun and gray below their thickest parts.
    float brightness = clamp(0.75 + (thickness - sunwardThickness) * 3.5 - (thickness - 1.0 + cover) * 1.3, 0.05, 1.0)
        * (1.0 - 0.8 * g_SceneRain);
    vec3 cloudColor = cloudShade + cloudSun * (0.65 * brightness + 0.4 * pow(max(cosSun, 0.0), 12.0) * (1.0 - cloud));
    return mix(sky, cloudColor, cloud * 0.95);
}
#endif

@include "Sky.glsl"
