// An eye. Its iris lies behind a clear dome that bends the light: from the side one sees it elsewhere. EyeManager says where the eye looks.
@tag UniversalMaterialType Lit
@queue Geometry
@property vector _fNormal = 0 0 -1 0 // away from what the eye looks at
@property vector _EyeLightDirection = 0 1 0 0 // to the light that glints in it
@property float _depth = 1 // of the middle of the iris, in radii
@property float _Radius = 0.098 // of the iris around the middle of the picture
@property float _IOR = 0.58
@include "Figure.glsl"
@include "LitSurface.glsl"
#ifndef VERTEX
Surface ReadEye(Point p)
{
    vec3 toEye = normalize(_WorldSpaceCameraPos.xyz - p.position);
    vec2 fromMiddle = p.uv - 0.5;
    float height = max(1.0 - dot(fromMiddle, fromMiddle) / max(_Radius * _Radius, 1e-6), 0.0);
    vec3 bent = refract(-toEye, -_fNormal.xyz, _IOR);
    vec3 deeper = bent / max(dot(bent, _fNormal.xyz), 0.2);
    vec3 bitangent = cross(p.normal, p.tangent.xyz) * p.tangent.w;
    p.uv += vec2(dot(deeper, p.tangent.xyz), dot(deeper, bitangent)) * (_depth * _Radius * height);
    Surface s = ReadSurface(p);
    s.emission += pow(max(dot(reflect(-toEye, p.normal), _EyeLightDirection.xyz), 0.0), 400.0);
    return s;
}
#define ReadSurface ReadEye
#endif

@pass Forward
@tag LightMode UniversalForward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
