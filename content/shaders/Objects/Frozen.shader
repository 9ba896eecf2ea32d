// A figure over which frost spreads, until it stands there in ice.
@tag UniversalMaterialType Lit
@queue Geometry
@property float _Frost = 1 // from 0 to 1
@property color _IceColor = 0.62 0.83 0.95 1
@include "Figure.glsl"
@include "LitSurface.glsl"
#ifndef VERTEX
// Needles of ice, which lie across each other.
float Crystals(vec2 at)
{
    float grain = 0.0;
    for (int i = 1; i < 4; i++)
    {
        at = mat2(0.8, 0.6, -0.6, 0.8) * at * 1.9;
        grain += abs(sin(at.x + 2.3 * sin(at.y * 0.7 + float(i)))) / float(i);
    }
    return grain / 1.84;
}

Surface ReadFrozen(Point p)
{
    Surface s = ReadSurface(p);
    float crystals = Crystals(p.uv * 9.0);
    float frost = clamp((_Frost * 1.35 - crystals) / 0.35, 0.0, 1.0);
    vec3 toEye = normalize(_WorldSpaceCameraPos.xyz - p.position);
    float edge = pow(1.0 - clamp(dot(s.normal, toEye), 0.0, 1.0), 2.5);
    vec3 ice = _IceColor.rgb * (0.45 + 0.55 * crystals);
    s.albedo = mix(s.albedo, ice, frost * 0.82);
    s.smoothness = mix(s.smoothness, 0.55 + 0.4 * crystals, frost);
    s.metallic *= 1.0 - frost;
    // Light that has found its way through.
    s.emission += _IceColor.rgb * (frost * (0.05 + 0.45 * edge));
    return s;
}
#define ReadSurface ReadFrozen
#endif

@pass Forward
@tag LightMode UniversalForward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
@include "passes/Outline.glsl"
