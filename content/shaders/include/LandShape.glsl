// The mesh of open-world terrain: see src/Ground/Surface. It raises the vertices of flat chunks to the terrain heights.
@include "GroundHeights.glsl"
uniform vec4 _LandEyes[8]; // x and z of each camera, and its height above the highest terrain
uniform int _LandEyeCount;

// Returns the distance to the nearest camera, along the longer axis.
float LandDistance(vec2 position)
{
    float nearest = 1e9;
    for (int i = 0; i < _LandEyeCount; i++)
    {
        vec2 offset = abs(position - _LandEyes[i].xy);
        nearest = min(nearest, max(max(offset.x, offset.y), _LandEyes[i].z));
    }
    return nearest;
}

// Returns the world position of a vertex. Near the end of its level's range, the vertex moves to a vertex of the next level,
// which avoids jumps and gaps. The result only depends on the position, and multiples of the cell size are exact.
// level: the size of the finest cells, the size of this level's cells in finest cells, and the range of the level
vec3 LandCorner(vec2 position, vec4 level)
{
    vec2 cell = round((position - _VTOriginUniform.xy) / level.x);
    vec2 current = _VTOriginUniform.xy + floor(cell / level.y) * level.y * level.x;
    vec2 next = _VTOriginUniform.xy + floor(cell / (2.0 * level.y)) * (2.0 * level.y) * level.x;
    float blend = (LandDistance(current) / level.z - 0.76) / 0.22;
    vec3 target = vec3(next.x, GroundHeight(next), next.y);
    if (blend >= 1.0)
        return target;
    return mix(vec3(current.x, GroundHeight(current), current.y), target, max(blend, 0.0));
}
