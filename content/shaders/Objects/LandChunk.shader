// Paints the tiles of a chunk of a wide land, which Objects/Land shows.
@property texture2D _NormalMap = normal // how the land is inclined: see PaintedSlope.glsl
#include "Camera.glsl"
@include "GroundLayers.glsl"
#ifndef VERTEX
Ground BlendGround(vec2 place) { return BlendLayers(place); }
#endif

@include "passes/GroundTile.glsl"
