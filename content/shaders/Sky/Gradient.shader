// A clear sky with the sun's disc and glow, and drifting clouds from a tiling noise texture.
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
vec3 SkyColor(vec3 way)
{
    float up = max(way.y, 0.0);
    vec3 sky = mix(_HorizonColor.rgb, _ZenithColor.rgb, 1.0 - pow(1.0 - up, 3.0));
    float toSun = clamp(dot(way, _MainLightPosition.xyz), 0.0, 1.0);
    vec3 sun = _MainLightColor.rgb;
    sky += sun * (0.05 * pow(toSun, 12.0) + 0.12 * pow(toSun, 180.0)) + sun * 30.0 * smoothstep(_SunSize, _SunSize + 0.0001, toSun);

    // Clouds lie on a flat ceiling: near the horizon they draw together and fade into the haze.
    vec2 at = way.xz / (up + 0.15) * 0.16 + _Time.y * _CloudSpeed;
    vec2 toLight = normalize(_MainLightPosition.xz + 0.001) * 0.02;
    float thick = texture(_CloudMap, at).r * 0.7 + texture(_CloudMap, at * 3.1 + 0.3).r * 0.3;
    float beyond = texture(_CloudMap, at + toLight).r * 0.7 + texture(_CloudMap, (at + toLight) * 3.1 + 0.3).r * 0.3;
    float cloud = smoothstep(1.0 - _CloudCover, 1.14 - _CloudCover, thick) * smoothstep(0.0, 0.22, up);
    // Bright where the light enters, grey underneath the thickest parts.
    float lit = clamp(0.75 + (thick - beyond) * 3.0 - (thick - 1.0 + _CloudCover) * 1.2, 0.0, 1.0);
    vec3 white = _CloudColor.rgb * mix(vec3(0.36, 0.41, 0.5), vec3(1.0, 0.98, 0.94), lit) + sun * 0.1 * pow(toSun, 6.0);
    sky = mix(sky, white, cloud * 0.9);
    // Below the horizon the haze goes on for a while, so that land which ends shows no edge.
    return mix(_GroundColor.rgb, sky, smoothstep(-0.5, -0.02, way.y)) * _Exposure;
}
#endif

@include "Sky.glsl"
