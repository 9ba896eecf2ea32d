// A sky that was painted or photographed all around.
@queue Background
@property textureCube _Tex = black
@property color _Tint = 1 1 1 1
@property float _Exposure = 1
@property float _Rotation = 0
#include "Camera.glsl"

#ifndef VERTEX
vec3 SkyColor(vec3 way)
{
    float turn = radians(_Rotation);
    way.xz = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * way.xz;
    return texture(_Tex, way).rgb * _Tint.rgb * _Exposure;
}
#endif

@include "Sky.glsl"
