// A stone that rises out of nowhere and sinks back, as those of a bridge do by their StoneFloatingHelper.
@tag UniversalMaterialType Lit
@queue Geometry
@property float _Blend = 0 // 0: it is up; 1: it is down, and not to be seen
@property float _Depth = 3 // metres that it sinks
@include "ObjectShader.glsl"

#define MOVES_VERTICES
#ifdef VERTEX
vec3 MovedVertex(vec3 position)
{
    // Where there is no water to hide it, it also grows smaller on its way.
    vec3 middle = ObjectToWorld()[3].xyz;
    return mix(position, middle, smoothstep(0.5, 1.0, _Blend)) - vec3(0.0, _Depth * _Blend, 0.0);
}
#endif
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
