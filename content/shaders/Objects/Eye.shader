// An eye whose iris is behind a refracting cornea, so its visible position depends on the view angle. EyeManager sets the view
// direction.
@tag UniversalMaterialType Lit
@queue Geometry
@property vector _fNormal = 0 0 -1 0 // the opposite of the view direction of the eye
@property vector _EyeLightDirection = 0 1 0 0 // the direction to the light of the highlight
@property float _depth = 1 // the depth of the iris center, in radii
@property float _Radius = 0.098 // the radius of the iris in texture coordinates; it is centered
@property float _IOR = 0.58
@include "Figure.glsl"
@include "LitSurface.glsl"
#ifndef VERTEX
Surface ReadEye(Point p)
{
    vec3 toCamera = normalize(_WorldSpaceCameraPos.xyz - p.position);
    vec2 offset = p.uv - 0.5;
    float height = max(1.0 - dot(offset, offset) / max(_Radius * _Radius, 1e-6), 0.0);
    vec3 refracted = refract(-toCamera, -_fNormal.xyz, _IOR);
    vec3 parallax = refracted / max(dot(refracted, _fNormal.xyz), 0.2);
    vec3 bitangent = cross(p.normal, p.tangent.xyz) * p.tangent.w;
    p.uv += vec2(dot(parallax, p.tangent.xyz), dot(parallax, bitangent)) * (_depth * _Radius * height);
    Surface s = ReadSurface(p);
    s.emission += pow(max(dot(reflect(-toCamera, p.normal), _EyeLightDirection.xyz), 0.0), 400.0);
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
