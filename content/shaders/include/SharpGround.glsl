#ifndef VERTEX
// Returns a mip bias for terrain that is drawn without tiles. Tiles use the shorter side of a pixel's footprint and textures
// the longer one, so terrain seen at a flat angle would be blurred until its tiles are loaded.
float TileMipBias(vec2 position)
{
    vec2 dx = dFdx(position), dy = dFdy(position);
    float squaredX = dot(dx, dx), squaredY = dot(dy, dy);
    return 0.5 * log2(max(min(squaredX, squaredY) / max(max(squaredX, squaredY), 1e-12), 1e-3));
}
#endif
