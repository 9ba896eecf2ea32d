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
    vec4 fog = _FogParams * vec4(1.0, WEATHER_DEPTHFOG ? 1.0 : 0.0, 1.0, WEATHER_HEIGHTFOG ? 1.0 : 0.0);
    color = WeatherFog(way, fog, _FogColor, _NoiseParams1.w);
    if (WEATHER_CLOUDSHADOW && depth < 1.0)
        color.a *= LeftByClouds(
            _NoiseMap, way.xz + _WorldSpaceCameraPos.xz, vec4(_NoiseParams0.xz, _NoiseDrift.xy), _NoiseParams1.xyz);
}
