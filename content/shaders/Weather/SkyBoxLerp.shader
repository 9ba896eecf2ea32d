// Blends between two sky cubemaps.
@queue Background
@property textureCube _Tex0 = black
@property textureCube _Tex1 = black
@property float _Weight = 1 // the weight of the first cubemap
@property float _Exposure = 1
@property float _Rotation = 0
#include "Camera.glsl"

#ifndef VERTEX
vec3 SkyColor(vec3 direction)
{
    float angle = radians(_Rotation);
    direction.xz = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * direction.xz;
    return mix(texture(_Tex1, direction).rgb, texture(_Tex0, direction).rgb, _Weight) * _Exposure;
}
#endif

@include "Sky.glsl"
