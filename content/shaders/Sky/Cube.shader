// A sky from a cubemap.
@queue Background
@property textureCube _Tex = black
@property color _Tint = 1 1 1 1
@property float _Exposure = 1
@property float _Rotation = 0
#include "Camera.glsl"

#ifndef VERTEX
vec3 SkyColor(vec3 direction)
{
    float angle = radians(_Rotation);
    direction.xz = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * direction.xz;
    return texture(_Tex, direction).rgb * _Tint.rgb * _Exposure;
}
#endif

@include "Sky.glsl"
