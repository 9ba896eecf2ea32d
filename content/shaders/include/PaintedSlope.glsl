// For passes that paint tiles of ground: the land below what covers it has slopes too.
uniform sampler2D _TerrainNormalMap; // of a chunk: x, z and y, with a border of texels that belong to its neighbours
uniform vec4 _PreBlendRect; // the part of the chunk that the tile shows

// What the tile holds of a slope at a place in it, 0 to 1: the direction's share in x and z.
vec2 PaintedSlope(vec2 slope, vec2 inTile)
{
    const float Border = 4.0;
    vec2 size = vec2(textureSize(_TerrainNormalMap, 0));
    vec2 place = (_PreBlendRect.xy + inTile * _PreBlendRect.zw) * (size - 2.0 * Border) + Border;
    // 128 stands for 0.
    vec3 land = texture(_TerrainNormalMap, place / size).xyz * 255.0 - 128.0;
    slope += land.xy / max(land.z, 1.0);
    return slope * inversesqrt(1.0 + dot(slope, slope)) * 0.5 + 0.5;
}
