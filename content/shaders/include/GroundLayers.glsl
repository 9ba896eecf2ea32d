// A terrain material with four layers. The distant color comes from one texture for the whole terrain. A second texture
// contains the coverage of the second, third and fourth layer; the first layer covers the rest. The layers add details at close
// range. Include it after GroundTiles.glsl.
@property texture2D _LandMap = gray // color; alpha: the height above the water
@property texture2D _CoverMap = black
@property vector _LandArea = 0.0025 0.5 0.5 0 // scale and offset from world positions to these textures
@property texture2D _Details = gray // the brightness of each layer in a channel, 0.5 on average
@property texture2D _SoftSlopes = gray // x and y of the normals of the first and the second layer
@property texture2D _HardSlopes = gray // the same for the third and the fourth layer
@property vector _LayerSmoothness = 0.12 0.17 0.24 0.2
@property float _LayerSize = 4 // the size of the layer textures in the world
@property float _BroadDetail = 0 // the strength of the same details at a much larger scale, for views from above
@property float _BumpScale = 1
#ifndef VERTEX
Ground BlendLayers(vec2 position)
{
    vec2 map = position * _LandArea.x + _LandArea.yz, uv = position / _LayerSize;
    vec4 cover = vec4(0.0, texture(_CoverMap, map).rgb);
    cover.x = 1.0 - cover.y - cover.z - cover.w;
    float mipBias = TileMipBias(position);
    vec4 soft = texture(_SoftSlopes, uv, mipBias) * 2.0 - 1.0;
    vec4 hard = texture(_HardSlopes, uv, mipBias) * 2.0 - 1.0;
    vec2 slope = soft.xy * cover.x + soft.zw * cover.y + hard.xy * cover.z + hard.zw * cover.w;
    float detail = dot(texture(_Details, uv, mipBias), cover) * 2.0;
    detail *= mix(1.0, dot(texture(_Details, uv.yx * 0.08), cover) * 2.0, _BroadDetail);
    return Ground(texture(_LandMap, map).rgb * detail, slope * _BumpScale, dot(_LayerSmoothness, cover));
}
#endif
