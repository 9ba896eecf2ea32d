// An image that can glow, flow and dissolve. Noise distorts its layers. With the default values it only applies the tint.
@queue Transparent
@property texture2D _MainTex = clear
@property texture2D _NoiseTex = gray
@property texture2D _FlowTex = black
@property texture2D _MaskTex = white
@property texture2D _DissolveTex = gray
@property color _TintColor = 1 1 1 1
@property float _EmissionGain = 0
@property float _NoiseUSpeed = 0
@property float _NoiseVSpeed = 0
@property float _MainTexNoiseIntensity = 0
@property color _FlowColor = 0 0 0 0
@property float _FlowColorGain = 0
@property float _FlowNoiseIntensity = 0
@property float _FlowUSpeed = 0
@property float _FlowVSpeed = 0
@property float _MaskUOffset = 0
@property float _MaskVOffset = 0
@property float _MaskNoiseIntensity = 0
@property float _DissIntensity = 0 // 1: fully dissolved
@property float _EdgeSoftness = 0
@property color _DissolveEdgeColor = 0 0 0 0
@property float _DissEdgeRange = 0
@switches _LETTERS // the texture is a font texture
@include "UI.glsl"

@pass Picture
@include "passes/UI.glsl"
#include "Time.glsl"
#include "Letters.glsl"

void main()
{
    float time = _Time.y;
    vec2 noise = texture(_NoiseTex, uv + time * vec2(_NoiseUSpeed, _NoiseVSpeed)).rg - texture(_NoiseTex, uv, 16.0).rg;

    vec2 position = uv + noise * _MainTexNoiseIntensity;
    color = tint * _TintColor;
    if (_LETTERS)
        color.a *= Opacity(Coverage(_MainTex, position), color.rgb);
    else
        color *= texture(_MainTex, position);
    color.rgb *= 1.0 + _EmissionGain;

    vec4 flow = texture(_FlowTex, uv + time * vec2(_FlowUSpeed, _FlowVSpeed) + noise * _FlowNoiseIntensity);
    color.rgb += flow.rgb * flow.a * _FlowColor.rgb * _FlowColor.a * _FlowColorGain;

    vec4 mask = texture(_MaskTex, uv + vec2(_MaskUOffset, _MaskVOffset) + noise * _MaskNoiseIntensity);
    color.a *= mask.r * mask.a;

    // The dissolve edge moves from dark to bright parts of the texture.
    float softness = max(_EdgeSoftness, 1e-3);
    float remaining = texture(_DissolveTex, uv).r - _DissIntensity * (1.0 + softness);
    color.a *= clamp(remaining / softness + 1.0, 0.0, 1.0);
    if (_DissIntensity > 0.0 && _DissEdgeRange > 0.0)
        color.rgb = mix(color.rgb, _DissolveEdgeColor.rgb,
            _DissolveEdgeColor.a * clamp(1.0 - remaining / _DissEdgeRange, 0.0, 1.0));
}
