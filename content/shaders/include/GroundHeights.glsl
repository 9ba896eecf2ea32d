// The heights of the ground, streamed in tiles like its colours: src/Ground. They are those of the corners of texels, so that coarser
// tiles have the same height where they have one.
@switches ENABLE_RVT_HEIGHT
#include "GroundOrigin.glsl"
uniform usampler2D _VirtualHeightPageTable;
uniform sampler2D _VirtualHeightPhysicalTexture;
uniform vec4 _VHTSizeUniform; // parts of the texture: a tile with its border, without it, the border; pages of level 0 along a side
uniform vec4 _HeightInfoUniform; // z: how high the ground rises, w: from where
uniform sampler2D _LandRoughShape; // the height of the world at the middle of each chunk

// At a place in the world (x, z), as finely as it is there.
float GroundHeight(vec2 place)
{
    if (!ENABLE_RVT_HEIGHT)
        return _HeightInfoUniform.w;
    vec2 page = (place - _VTOriginUniform.xy) * (_VTOriginUniform.z * _VHTSizeUniform.w);
    // The last row of the ground belongs to the pages before it.
    ivec2 cell = ivec2(clamp(page, vec2(0.0), vec2(_VHTSizeUniform.w - 0.5)));
    uint found = texelFetch(_VirtualHeightPageTable, cell, 0).r;
    if (found == 0xFFFFu)
        return textureLod(_LandRoughShape, (place - _VTOriginUniform.xy) * _VTOriginUniform.z, 0.0).r;
    uint level = found & 15u;
    vec2 tile = vec2(found >> 4 & 63u, found >> 10);
    vec2 inTile = page * exp2(-float(level)) - vec2(cell >> level);
    vec2 at = tile * _VHTSizeUniform.x + _VHTSizeUniform.z + inTile * _VHTSizeUniform.y;
    at += 0.5 / vec2(textureSize(_VirtualHeightPhysicalTexture, 0));
    return _HeightInfoUniform.w + textureLod(_VirtualHeightPhysicalTexture, at, 0.0).r * _HeightInfoUniform.z;
}

// The direction that the ground faces there.
vec3 GroundNormal(vec2 place)
{
    const float Around = 2.0;
    float across = GroundHeight(place - vec2(Around, 0.0)) - GroundHeight(place + vec2(Around, 0.0));
    float along = GroundHeight(place - vec2(0.0, Around)) - GroundHeight(place + vec2(0.0, Around));
    return normalize(vec3(across, 2.0 * Around, along));
}
