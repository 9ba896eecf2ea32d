#ifndef VERTEX
// What to add to the level of a texture on ground that is drawn without tiles. Those are chosen by the shorter side of what a pixel shows,
// a texture by the longer one: seen from the side, the ground would be blurred until its tiles are there.
float SharpAsTiles(vec2 place)
{
    vec2 across = dFdx(place), along = dFdy(place);
    float one = dot(across, across), other = dot(along, along);
    return 0.5 * log2(max(min(one, other) / max(max(one, other), 1e-12), 1e-3));
}
#endif
