// Paints the tiles of a chunk of a wide land, which Objects/Land shows. They have the whole direction that the ground faces: the mesh
// of a wide land has none.
@property texture2D _NormalMap = gray // x and z of the normal in red and green
@include "GroundLayers.glsl"
#ifndef VERTEX
Ground BlendGround(vec2 place)
{
    Ground g = BlendLayers(place);
    vec2 normal = texture(_NormalMap, OnLandMap(place)).xy * 2.0 - 1.0;
    vec2 slope = normal * inversesqrt(max(1.0 - dot(normal, normal), 0.01)) + g.slope;
    g.slope = slope * inversesqrt(1.0 + dot(slope, slope));
    return g;
}
#endif

@include "passes/GroundTile.glsl"
