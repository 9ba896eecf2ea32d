// Land: its colours from afar come from one picture of the whole of it. A second one says how much of the ground is covered with the
// second, third and fourth layer, the rest shows the first: they add what is seen from near. It goes behind GroundTiles.glsl.
@property texture2D _LandMap = gray // colour; alpha: how high the land lies above the water
@property texture2D _CoverMap = black
@property vector _LandArea = 0.0025 0.5 0.5 0 // scale and offsets from the world to those pictures
@property texture2D _Details = gray // the brightness of each layer in a channel, 0.5 on average
@property texture2D _SoftSlopes = gray // x and y of the normals of the first and the second layer
@property texture2D _HardSlopes = gray // the same for the third and the fourth
@property vector _LayerSmoothness = 0.12 0.17 0.24 0.2
@property float _LayerSize = 4 // how much land those textures cover
@property float _BroadDetail = 0 // how strongly the same brightness shows once more, much larger, for who looks down from a height
@property float _BumpScale = 1
#ifndef VERTEX
Ground BlendLayers(vec2 place)
{
    vec2 map = place * _LandArea.x + _LandArea.yz, uv = place / _LayerSize;
    vec4 cover = vec4(0.0, texture(_CoverMap, map).rgb);
    cover.x = 1.0 - cover.y - cover.z - cover.w;
    float sharp = SharpAsTiles(place);
    vec4 soft = texture(_SoftSlopes, uv, sharp) * 2.0 - 1.0;
    vec4 hard = texture(_HardSlopes, uv, sharp) * 2.0 - 1.0;
    vec2 slope = soft.xy * cover.x + soft.zw * cover.y + hard.xy * cover.z + hard.zw * cover.w;
    float detail = dot(texture(_Details, uv, sharp), cover) * 2.0;
    detail *= mix(1.0, dot(texture(_Details, uv.yx * 0.08), cover) * 2.0, _BroadDetail);
    return Ground(texture(_LandMap, map).rgb * detail, slope * _BumpScale, dot(_LayerSmoothness, cover));
}
#endif
