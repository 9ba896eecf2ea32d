// A clear sky with the sun's disc and glow, and drifting clouds from a tiling noise texture.
@queue Background
@property color _ZenithColor = 0.16 0.33 0.65 1
@property color _HorizonColor = 0.66 0.76 0.85 1
@property color _GroundColor = 0.3 0.32 0.33 1
@property color _CloudColor = 1 1 1 1
@property texture2D _CloudMap = black
@property float _CloudCover = 0.5
@property float _CloudSpeed = 0.002
@property float _SunSize = 0.9997
@property float _Exposure = 1
#include "Camera.glsl"
#include "Time.glsl"
#include "Lights.glsl"

#ifndef VERTEX
vec3 SkyColor(vec3 way)
{
    float up = max(way.y, 0.0);
    vec3 sky = mix(_HorizonColor.rgb, _ZenithColor.rgb, 1.0 - pow(1.0 - up, 3.0));
    float toSun = clamp(dot(way, _MainLightPosition.xyz), 0.0, 1.0);
    vec3 sun = _MainLightColor.rgb;
    sky += sun * (0.05 * pow(toSun, 12.0) + 0.12 * pow(toSun, 180.0)) + sun * 30.0 * smoothstep(_SunSize, _SunSize + 0.0001, toSun);

    // Clouds lie on a flat ceiling: near the horizon they draw together and fade into the haze.
    vec2 at = way.xz / (up + 0.12) * 0.11 + _Time.y * _CloudSpeed;
    float thick = texture(_CloudMap, at).r * 0.65 + texture(_CloudMap, at * 2.7 + 0.3).r * 0.35;
    float cloud = smoothstep(1.0 - _CloudCover, 1.25 - _CloudCover, thick) * smoothstep(0.0, 0.22, up);
    float shade = smoothstep(1.0 - _CloudCover, 1.5 - _CloudCover, texture(_CloudMap, at + _MainLightPosition.xz * 0.02).r);
    vec3 white = _CloudColor.rgb * (mix(vec3(0.95), vec3(0.62, 0.66, 0.72), shade) + sun * 0.12 * pow(toSun, 6.0));
    sky = mix(sky, white, cloud * 0.85);
    return mix(_GroundColor.rgb, sky, smoothstep(-0.03, 0.0, way.y)) * _Exposure;
}
#endif

@include "Sky.glsl"
