// Beams, chains and trails: a texture with a mask and a dissolve pattern. All textures can scroll, and a flow map distorts
// them.
@property texture2D _MainTex = white
@property texture2D _MaskTex = white // red: opacity
@property texture2D _FlowMap = gray // red and green: the offset of the texture coordinates
@property texture2D _DissolveMap = white // red: parts below _Dissolve disappear
@property vector _MainTex_ST = 1 1 0 0
@property vector _MaskTex_ST = 1 1 0 0
@property vector _FlowMap_ST = 1 1 0 0
@property vector _DissolveMap_ST = 1 1 0 0
@property vector _MainTexSpeed = 0 0 0 0 // repetitions per second
@property vector _MaskTexSpeed = 0 0 0 0
@property vector _FlowMapSpeed = 0 0 0 0
@property vector _DissolveMapSpeed = 0 0 0 0
@property float _Flow = 0
@property float _Dissolve = 0
@property float _EdgeSoftness = 0.1 // the softness of the dissolve edge
@property float _SoftSides = 0 // 1 to fade out towards both sides
@property float _MainTexAnim = 1 // 1 to scroll, 0 to stand still
@property float _MaskTexAnim = 1
@property float _FlowMapAnim = 1
@property float _DissolveMapAnim = 1
@property float _AnimPause = 0 // the time offset of scrolling textures, or the displayed time of still ones
@include "EffectShader.glsl"
@include "passes/Effect.glsl"

vec2 ScrolledUV(vec4 scaleOffset, vec4 speed, float isScrolling)
{
    float time = isScrolling > 0.0 ? _UnscaleTime.y - _AnimPause : _AnimPause;
    return effectUV * scaleOffset.xy + scaleOffset.zw - speed.xy * time;
}

void main()
{
    vec2 flow = (texture(_FlowMap, ScrolledUV(_FlowMap_ST, _FlowMapSpeed, _FlowMapAnim)).rg * 2.0 - 1.0) * _Flow;
    vec4 texel = texture(_MainTex, ScrolledUV(_MainTex_ST, _MainTexSpeed, _MainTexAnim) + flow);
    texel.a *= texture(_MaskTex, ScrolledUV(_MaskTex_ST, _MaskTexSpeed, _MaskTexAnim)).r;
    float side = effectUV.y * 2.0 - 1.0;
    texel.a *= 1.0 - _SoftSides * side * side;
    if (_Dissolve > 0.0)
    {
        float pattern = texture(_DissolveMap, ScrolledUV(_DissolveMap_ST, _DissolveMapSpeed, _DissolveMapAnim) + flow).r;
        // At 1 everything has disappeared, regardless of the softness.
        float threshold = _Dissolve * (1.0 + _EdgeSoftness);
        texel.a *= smoothstep(threshold - _EdgeSoftness, threshold, pattern);
    }
    ShowEffect(texel);
}
