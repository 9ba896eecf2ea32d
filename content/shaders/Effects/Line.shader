// Beams, chains and trails: a picture, cut out by a mask and by a pattern in which it dissolves. All of them can run along the band,
// and a flow map makes them waver.
@property texture2D _MainTex = white
@property texture2D _MaskTex = white // red: what is shown
@property texture2D _FlowMap = gray // red and green: where the picture is moved to
@property texture2D _DissolveMap = white // red: what is below _Dissolve is gone
@property vector _MainTex_ST = 1 1 0 0
@property vector _MaskTex_ST = 1 1 0 0
@property vector _FlowMap_ST = 1 1 0 0
@property vector _DissolveMap_ST = 1 1 0 0
@property vector _MainTexSpeed = 0 0 0 0 // pictures a second
@property vector _MaskTexSpeed = 0 0 0 0
@property vector _FlowMapSpeed = 0 0 0 0
@property vector _DissolveMapSpeed = 0 0 0 0
@property float _Flow = 0
@property float _Dissolve = 0
@property float _EdgeSoftness = 0.1 // of what dissolves
@property float _SoftSides = 0 // 1: it fades towards both sides
@property float _MainTexAnim = 1 // 1: runs, 0: stands still
@property float _MaskTexAnim = 1
@property float _FlowMapAnim = 1
@property float _DissolveMapAnim = 1
@property float _AnimPause = 0 // for what runs, how far it is behind the clock; for what stands still, the time that it shows
@include "EffectShader.glsl"
@include "passes/Effect.glsl"

vec2 Moved(vec4 place, vec4 speed, float runs)
{
    float time = runs > 0.0 ? _UnscaleTime.y - _AnimPause : _AnimPause;
    return effectUV * place.xy + place.zw - speed.xy * time;
}

void main()
{
    vec2 flow = (texture(_FlowMap, Moved(_FlowMap_ST, _FlowMapSpeed, _FlowMapAnim)).rg * 2.0 - 1.0) * _Flow;
    vec4 picture = texture(_MainTex, Moved(_MainTex_ST, _MainTexSpeed, _MainTexAnim) + flow);
    picture.a *= texture(_MaskTex, Moved(_MaskTex_ST, _MaskTexSpeed, _MaskTexAnim)).r;
    float side = effectUV.y * 2.0 - 1.0;
    picture.a *= 1.0 - _SoftSides * side * side;
    if (_Dissolve > 0.0)
    {
        float left = texture(_DissolveMap, Moved(_DissolveMap_ST, _DissolveMapSpeed, _DissolveMapAnim) + flow).r;
        // At 1 nothing is left, however soft the edge.
        float gone = _Dissolve * (1.0 + _EdgeSoftness);
        picture.a *= smoothstep(gone - _EdgeSoftness, gone, left);
    }
    ShowEffect(picture);
}
