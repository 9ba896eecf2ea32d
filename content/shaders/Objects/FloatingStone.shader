// A stone that rises and sinks, controlled by a StoneFloatingHelper, for example as part of a bridge.
@tag UniversalMaterialType Lit
@queue Geometry
@property float _Blend = 0 // 0: fully raised, 1: lowered and invisible
@property float _Depth = 3 // the distance in meters that the stone sinks
@include "ObjectShader.glsl"

#define MOVES_VERTICES
#ifdef VERTEX
vec3 MovedVertex(vec3 position)
{
    // The stone also shrinks, so that it disappears where there is no water.
    vec3 center = ObjectToWorld()[3].xyz;
    return mix(position, center, smoothstep(0.5, 1.0, _Blend)) - vec3(0.0, _Depth * _Blend, 0.0);
}
#endif
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
