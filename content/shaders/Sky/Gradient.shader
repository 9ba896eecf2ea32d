// A clear sky with the sun's disc and glow, and moving clouds from a tiling noise texture.
@queue Background
@property color _ZenithColor = 0.16 0.33 0.65 1
@property color _HorizonColor = 0.66 0.76 0.85 1
@property color _GroundColor = 0.3 0.32 0.33 1
@property color _CloudColor = 1 1 1 1
@property texture2D _CloudMap = black
@property float _CloudCover = 0.44
@property float _CloudSpeed = 0.002
@property float _SunSize = 0.9997
@property float _Exposure = 1
#include "Camera.glsl"
#include "Time.glsl"
#include "Lights.glsl"

#ifndef VERTEX
vec3 SkyColor(vec3 direction)
{
    float up = max(direction.y, 0.0);
    vec3 sky = mix(_HorizonColor.rgb, _ZenithColor.rgb, 1.0 - pow(1.0 - up, 3.0));
    float toSun = clamp(dot(direction, _MainLightPosition.xyz), 0.0, 1.0);
    vec3 sun = _MainLightColor.rgb;
    sky += sun * (0.05 * pow(toSun, 12.0) + 0.12 * pow(toSun, 180.0))
        + sun * 30.0 * smoothstep(_SunSize, _SunSize + 0.0001, toSun);

    // The clouds are on a horizontal plane. Near the horizon they get smaller and fade into the haze.
    vec2 uv = direction.xz / (up + 0.15) * 0.16 + _Time.y * _CloudSpeed;
    vec2 toLight = normalize(_MainLightPosition.xz + 0.001) * 0.02;
    float thickness = texture(_CloudMap, uv).r * 0.7 + texture(_CloudMap, uv * 3.1 + 0.3).r * 0.3;
    float sunwardThickness = texture(_CloudMap, uv + toLight).r * 0.7 + texture(_CloudMap, (uv + toLight) * 3.1 + 0.3).r * 0.3;
    float cloud = smoothstep(1.0 - _CloudCover, 1.14 - _CloudCover, thickness) * smoothstep(0.0, 0.22, up);
    // The clouds are bright on the side of the sun and gray below their thickest parts.
    float brightness = clamp(0.75 + (thickness - sunwardThickness) * 3.0 - (thickness - 1.0 + _CloudCover) * 1.2, 0.0, 1.0);
    vec3 cloudColor = _CloudColor.rgb * mix(vec3(0.36, 0.41, 0.5), vec3(1.0, 0.98, 0.94), brightness)
        + sun * 0.1 * pow(toSun, 6.0);
    sky = mix(sky, cloudColor, cloud * 0.9);
    // The haze continues below the horizon, which hides the edge of finite terrain.
    return mix(_GroundColor.rgb, sky, smoothstep(-0.5, -0.02, direction.y)) * _Exposure;
}
#endif

@include "Sky.glsl"
