// Leaves and grass: lit from both sides, moved by the wind. What shines through them has no place in the textures of the
// deferred path, so they are always lit in one go.
@queue AlphaTest
@property float _BladeHeight = 0 // grass in one mesh: it stands with the lower edge of its texture; 0: the object has one foot
@include "ObjectShader.glsl"

#define MOVES_VERTICES
#define FADES_SLANTED
#ifdef VERTEX
vec3 MovedVertex(vec3 position)
{
    if (_BladeHeight > 0.0)
        return InWind(position, position - vec3(0.0, inUV0.y * _BladeHeight, 0.0), g_SceneFlora.y, 0.5 + 5.0 * g_SceneFlora.z);
    return InWind(position, ObjectToWorld()[3].xyz, g_SceneFlora.x, 1.0);
}
#endif
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForwardOnly
@cull _Cull
@include "passes/Leaves.glsl"

@include "passes/Depth.glsl"
