// A character that is gradually covered with ice.
@tag UniversalMaterialType Lit
@queue Geometry
@property float _Frost = 1 // from 0 to 1
@property color _IceColor = 0.62 0.83 0.95 1
@include "Figure.glsl"
@include "LitSurface.glsl"
#ifndef VERTEX
vec2 Random(vec2 cell) { return fract(sin(vec2(dot(cell, vec2(127.1, 311.7)), dot(cell, vec2(269.5, 183.3)))) * 43758.5); }

// Returns the brightness of a flat ice crystal at a position, and the closeness to its edge, both from 0 to 1.
vec2 Crystals(vec2 position)
{
    vec2 cell = floor(position);
    vec3 nearest = vec3(8.0, 8.0, 0.0);
    for (int i = 0; i < 9; i++)
    {
        vec2 neighbor = cell + vec2(i % 3 - 1, i / 3 - 1);
        vec2 random = Random(neighbor);
        vec2 offset = neighbor + random - position;
        float distance = dot(offset, offset);
        nearest = distance < nearest.x ? vec3(distance, nearest.x, random.x)
            : vec3(nearest.x, min(nearest.y, distance), nearest.z);
    }
    return vec2(nearest.z, 1.0 - smoothstep(0.0, 0.12, sqrt(nearest.y) - sqrt(nearest.x)));
}

Surface ReadFrozen(Point p)
{
    Surface s = ReadSurface(p);
    vec2 crystals = Crystals(p.uv * 4.0);
    // The crystals appear one after another, starting at their edges.
    float delay = crystals.x * 0.8 + 0.2 * (1.0 - crystals.y);
    float frost = clamp((_Frost * 1.2 - delay) / 0.2, 0.0, 1.0);
    vec3 toCamera = normalize(_WorldSpaceCameraPos.xyz - p.position);
    float edge = pow(1.0 - clamp(dot(s.normal, toCamera), 0.0, 1.0), 2.5);
    vec3 ice = _IceColor.rgb * (0.35 + 0.3 * crystals.x + 0.35 * crystals.y);
    s.albedo = mix(s.albedo, ice, frost * 0.7);
    s.smoothness = mix(s.smoothness, 0.7 + 0.25 * crystals.x, frost);
    s.metallic *= 1.0 - frost;
    // Light that passes through the ice.
    s.emission += _IceColor.rgb * (frost * (0.02 + 0.4 * edge));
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
