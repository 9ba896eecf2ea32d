// The shape of the land's mesh: src/Ground/Surface. Its flat squares are lifted to the heights of the ground.
@include "GroundHeights.glsl"
uniform vec4 _LandEyes[8]; // of cameras: x, z, and how high they are above all ground
uniform int _LandEyeCount;

// How far the nearest of them is away, along the longer axis.
float LandDistance(vec2 place)
{
    float nearest = 1e9;
    for (int i = 0; i < _LandEyeCount; i++)
    {
        vec2 away = abs(place - _LandEyes[i].xy);
        nearest = min(nearest, max(max(away.x, away.y), _LandEyes[i].z));
    }
    return nearest;
}

// A corner of the mesh. Towards the end of its level's reach it moves onto a corner of the next level, so that nothing jumps and edges
// fit: all depends on its place alone, and whole numbers of cells are exact.
// piece: the size of the finest cells, how many of them this level's have along a side, how far it reaches
vec3 LandCorner(vec2 place, vec4 piece)
{
    vec2 cell = round((place - _VTOriginUniform.xy) / piece.x);
    vec2 own = _VTOriginUniform.xy + floor(cell / piece.y) * piece.y * piece.x;
    vec2 next = _VTOriginUniform.xy + floor(cell / (2.0 * piece.y)) * (2.0 * piece.y) * piece.x;
    float moved = (LandDistance(own) / piece.z - 0.76) / 0.22;
    vec3 to = vec3(next.x, GroundHeight(next), next.y);
    if (moved >= 1.0)
        return to;
    return mix(vec3(own.x, GroundHeight(own), own.y), to, max(moved, 0.0));
}
