// Distance fog, low fog and cloud shadows on the terrain.
@property color _FogColor = 1 1 1 1 // alpha: the opacity of the fog
@property vector _FogParams = 150 50 0 1 // start distance and length, start height and length
@property vector _NoiseParams0 = 0.01 0.01 0.01 0.01 // scale and speed of two cloud layers
@property vector _NoiseParams1 = 0.5 0.5 0.5 1 // coverage, darkness, softness; the exponent of the sun's glow in the fog
@property vector _NoiseDrift = 0 0 0 0 // the current offset of each layer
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
    vec3 ray = ViewRay(depth);
    vec4 fog = _FogParams * vec4(1.0, WEATHER_DEPTHFOG ? 1.0 : 0.0, 1.0, WEATHER_HEIGHTFOG ? 1.0 : 0.0);
    color = WeatherFog(ray, fog, _FogColor, _NoiseParams1.w);
    if (WEATHER_CLOUDSHADOW && depth < 1.0)
        color.a *= CloudTransmittance(
            _NoiseMap, ray.xz + _WorldSpaceCameraPos.xz, vec4(_NoiseParams0.xz, _NoiseDrift.xy), _NoiseParams1.xyz);
}
