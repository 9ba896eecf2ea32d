// Combines the normals of a terrain layer with the slope of the terrain, for passes that bake terrain tiles.
uniform sampler2D _TerrainNormalMap; // the normals of a chunk as x, z and y, with a border of texels from its neighbors
uniform vec4 _PreBlendRect; // the part of the chunk that the tile covers

// Returns the stored normal, x and z from 0 to 1, for a layer slope at a position in the tile.
vec2 PaintedSlope(vec2 slope, vec2 inTile)
{
    const float Border = 4.0;
    vec2 size = vec2(textureSize(_TerrainNormalMap, 0));
    vec2 texel = (_PreBlendRect.xy + inTile * _PreBlendRect.zw) * (size - 2.0 * Border) + Border;
    // The value 128 represents 0.
    vec3 land = texture(_TerrainNormalMap, texel / size).xyz * 255.0 - 128.0;
    slope += land.xy / max(land.z, 1.0);
    return slope * inversesqrt(1.0 + dot(slope, slope)) * 0.5 + 0.5;
}
