// A rotating sphere that reflects a sky.
@queue Transparent
@property textureCube _Cube = gray
@property float _AlphaUI = 1
@property float _Radius = 0.45 // relative to the size of the element
@property float _Rotation = 0 // the number of rotations
@include "UI.glsl"

@pass Picture
@include "passes/UI.glsl"

void main()
{
    vec2 offset = (uv - 0.5) / _Radius;
    float squaredRadius = dot(offset, offset);
    vec3 normal = vec3(offset, -sqrt(max(1.0 - squaredRadius, 0.0)));
    vec3 direction = reflect(vec3(0.0, 0.0, 1.0), normal);
    float angle = 6.2831853 * _Rotation;
    direction.xz = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * direction.xz;
    float edge = fwidth(squaredRadius);
    color = vec4(texture(_Cube, direction).rgb, _AlphaUI * smoothstep(1.0 + edge, 1.0 - edge, squaredRadius)) * tint;
}
