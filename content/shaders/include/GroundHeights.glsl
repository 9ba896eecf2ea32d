// Terrain heights, streamed in tiles like the terrain colors: see src/Ground. Heights are stored for texel corners, so coarse
// tiles have the same values at shared points.
@switches ENABLE_RVT_HEIGHT
#include "GroundOrigin.glsl"
uniform usampler2D _VirtualHeightPageTable;
uniform sampler2D _VirtualHeightPhysicalTexture;
uniform vec4 _VHTSizeUniform; // tile size with border, tile size, border (in texture coordinates); w: level 0 pages per side
uniform vec4 _HeightInfoUniform; // z: the height range, w: the minimum height
uniform sampler2D _LandRoughShape; // the terrain height at the center of each chunk

// Returns the terrain height at a world position (x, z), from the finest loaded tile.
float GroundHeight(vec2 position)
{
    if (!ENABLE_RVT_HEIGHT)
        return _HeightInfoUniform.w;
    vec2 page = (position - _VTOriginUniform.xy) * (_VTOriginUniform.z * _VHTSizeUniform.w);
    // Positions on the last edge of the terrain belong to the last pages.
    ivec2 cell = ivec2(clamp(page, vec2(0.0), vec2(_VHTSizeUniform.w - 0.5)));
    uint entry = texelFetch(_VirtualHeightPageTable, cell, 0).r;
    if (entry == 0xFFFFu)
        return textureLod(_LandRoughShape, (position - _VTOriginUniform.xy) * _VTOriginUniform.z, 0.0).r;
    uint level = entry & 15u;
    vec2 tile = vec2(entry >> 4 & 63u, entry >> 10);
    vec2 inTile = page * exp2(-float(level)) - vec2(cell >> level);
    vec2 uv = tile * _VHTSizeUniform.x + _VHTSizeUniform.z + inTile * _VHTSizeUniform.y;
    uv += 0.5 / vec2(textureSize(_VirtualHeightPhysicalTexture, 0));
    return _HeightInfoUniform.w + textureLod(_VirtualHeightPhysicalTexture, uv, 0.0).r * _HeightInfoUniform.z;
}

// Returns the terrain normal at a world position (x, z).
vec3 GroundNormal(vec2 position)
{
    const float Radius = 2.0;
    float slopeX = GroundHeight(position - vec2(Radius, 0.0)) - GroundHeight(position + vec2(Radius, 0.0));
    float slopeZ = GroundHeight(position - vec2(0.0, Radius)) - GroundHeight(position + vec2(0.0, Radius));
    return normalize(vec3(slopeX, 2.0 * Radius, slopeZ));
}
