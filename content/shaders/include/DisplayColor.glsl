// Returns the display color for light from 0 to 1. Render targets usually convert it automatically; otherwise the pipeline
// enables this switch.
@switches _LINEAR_TO_SRGB_CONVERSION
#include "SeenColors.glsl"

#ifndef VERTEX
vec3 ToDisplayColor(vec3 light) { return _LINEAR_TO_SRGB_CONVERSION ? LinearToSrgb(light) : light; }
#endif
