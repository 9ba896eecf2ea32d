// The colour that a display wants for light from 0 to 1. Targets convert by themselves, unless the pipeline switches this on.
@switches _LINEAR_TO_SRGB_CONVERSION
#include "SeenColors.glsl"

#ifndef VERTEX
vec3 ForDisplay(vec3 light) { return _LINEAR_TO_SRGB_CONVERSION ? LightToSeen(light) : light; }
#endif
