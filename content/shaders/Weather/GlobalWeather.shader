// Fog far away and in the lowlands, and the shadows of clouds on the land.
@property color _FogColor = 1 1 1 1 // alpha: how much of it there is
@property vector _FogParams = 150 50 0 1 // distance and range, height and range
@property vector _NoiseParams0 = 0.01 0.01 0.01 0.01 // scale and speed of two layers of clouds
@property vector _NoiseParams1 = 0.5 0.5 0.5 1 // cover, darkness, softness; how narrow the glow of the sun in the fog is
@property vector _NoiseDrift = 0 0 0 0 // how far each layer has come
@property texture2D _NoiseMap = black
@switches WEATHER_DEPTHFOG WEATHER_HEIGHTFOG WEATHER_CLOUDSHADOW
#include "Camera.glsl"

@pass Weather
@depth off
@blend One SrcAlpha Zero One
@include "Behind.glsl"
#include "Air.glsl"
out vec4 color;

void main()
{
    float depth = DepthAt(uv);
    vec3 way = WayTo(depth);
    float towards = max(dot(normalize(way), _MainLightPosition.xyz), 1e-4);
    vec3 tint = _FogColor.rgb + _MainLightColor.rgb * 0.15 * pow(towards, 8.0 * _NoiseParams1.w);
    vec4 fog = _FogParams * vec4(1.0, WEATHER_DEPTHFOG ? 1.0 : 0.0, 1.0, WEATHER_HEIGHTFOG ? 1.0 : 0.0);
    color = WeatherFog(way, fog, vec4(tint, _FogColor.a));
    if (WEATHER_CLOUDSHADOW && depth < 1.0)
    {
        vec2 place = way.xz + _WorldSpaceCameraPos.xz;
        float clouds = texture(_NoiseMap, place * _NoiseParams0.x + _NoiseDrift.x).r * 0.5
            + texture(_NoiseMap, place.yx * _NoiseParams0.z - _NoiseDrift.y).r * 0.5;
        float from = 1.0 - _NoiseParams1.x;
        color.a *= 1.0 - _NoiseParams1.y * smoothstep(from - 0.5 * _NoiseParams1.z, from + 0.5 * _NoiseParams1.z, clouds);
    }
}
