// One painted sky that turns into another.
@queue Background
@property textureCube _Tex0 = black
@property textureCube _Tex1 = black
@property float _Weight = 1 // the share of the first
@property float _Exposure = 1
@property float _Rotation = 0
#include "Camera.glsl"

#ifndef VERTEX
vec3 SkyColor(vec3 way)
{
    float turn = radians(_Rotation);
    way.xz = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * way.xz;
    return mix(texture(_Tex1, way).rgb, texture(_Tex0, way).rgb, _Weight) * _Exposure;
}
#endif

@include "Sky.glsl"
