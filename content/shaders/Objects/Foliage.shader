// Leaves and grass: lit from both sides, moved by the wind. What shines through them has no place in the textures of the
// deferred path, so they are always lit in one go.
@queue AlphaTest
@property float _Sway = 0.03
@property float _BladeHeight = 0 // grass in one mesh: it stands with the lower edge of its texture; 0: the object has one foot
@include "ObjectShader.glsl"

#define MOVES_VERTICES
#define FADES_SLANTED
#ifdef VERTEX
// Whole trees lean slowly, their leaves tremble; the foot stands still.
vec3 MovedVertex(vec3 position)
{
    vec3 foot = _BladeHeight > 0.0 ? position - vec3(0.0, inUV0.y * _BladeHeight, 0.0) : ObjectToWorld()[3].xyz;
    float height = max(position.y - foot.y, 0.0);
    float gust = sin(_Time.y * 0.9 + dot(foot.xz, vec2(0.11, 0.07)));
    vec3 tremble = sin(_Time.y * vec3(2.7, 3.1, 2.3) + position.zxy * 1.7);
    return position + (vec3(0.8, 0.0, 0.4) * gust * height + tremble) * (_Sway * min(height, 1.0));
}
#endif
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForwardOnly
@cull _Cull
@include "passes/Leaves.glsl"

@include "passes/Depth.glsl"
