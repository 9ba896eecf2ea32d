// Fog that covers the land from a distance on, for maps whose fog of war has no mask.
@property color _BaseColor = 0.5 0.55 0.6 1
@property texture2D _NoiseMap = gray
@property float _Start = 40
@property float _Range = 60
#include "Camera.glsl"
#include "Time.glsl"

@pass Fog
@depth off
@blend SrcAlpha OneMinusSrcAlpha Zero One
@include "FullScreen.glsl"
#include "OverLand.glsl"
out vec4 color;

void main()
{
    vec4 land = LandAt(uv);
    float clouds = CloudDensity(_NoiseMap, land.xz, vec2(0.01, 0.006), _Time.y * vec2(0.01, 0.005));
    float hidden = smoothstep(0.0, 1.0, (distance(land.xyz, _WorldSpaceCameraPos.xyz) - _Start) / _Range + clouds - 0.5);
    color = vec4(_BaseColor.rgb * (0.7 + 0.6 * clouds), hidden * _BaseColor.a * land.w);
}
