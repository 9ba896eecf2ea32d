// A ball that mirrors a sky and turns.
@queue Transparent
@property textureCube _Cube = gray
@property float _AlphaUI = 1
@property float _Radius = 0.45 // in a square of 1
@property float _Rotation = 0 // turns
@include "UI.glsl"

@pass Picture
@include "passes/UI.glsl"

void main()
{
    vec2 beside = (uv - 0.5) / _Radius;
    float out2 = dot(beside, beside);
    vec3 normal = vec3(beside, -sqrt(max(1.0 - out2, 0.0)));
    vec3 way = reflect(vec3(0.0, 0.0, 1.0), normal);
    float turn = 6.2831853 * _Rotation;
    way.xz = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * way.xz;
    float edge = fwidth(out2);
    color = vec4(texture(_Cube, way).rgb, _AlphaUI * smoothstep(1.0 + edge, 1.0 - edge, out2)) * tint;
}
