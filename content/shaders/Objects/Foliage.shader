// Leaves and grass, lit from both sides and moved by the wind. The textures of the deferred path cannot store their
// translucency, so foliage always uses forward rendering.
@queue AlphaTest
// The height of grass blades in a combined mesh, whose texture starts at the ground; 0 for a single plant.
@property float _BladeHeight = 0
@include "ObjectShader.glsl"

#define MOVES_VERTICES
#define FADES_SLANTED
#ifdef VERTEX
vec3 MovedVertex(vec3 position)
{
    if (_BladeHeight > 0.0)
        return ApplyWind(position, position - vec3(0.0, inUV0.y * _BladeHeight, 0.0), g_SceneFlora.y,
            0.5 + 5.0 * g_SceneFlora.z);
    return ApplyWind(position, ObjectToWorld()[3].xyz, g_SceneFlora.x, 1.0);
}
#endif
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForwardOnly
@cull _Cull
@include "passes/Leaves.glsl"

@include "passes/Depth.glsl"
