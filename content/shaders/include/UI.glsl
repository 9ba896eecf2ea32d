// What shaders of the UI begin with: its vertices, and its fixed state, which belongs into each of their passes.
@switches _IN_SCENE USE_HEIGHT_FOG ApplyVolumetricFog
#include "Camera.glsl"
#include "Object.glsl"
#include "Air.glsl"

// Colours of the UI are picked as seen; light adds up.
vec3 Light(vec3 seen) { return mix(seen / 12.92, pow((seen + 0.055) / 1.055, vec3(2.4)), step(0.04045, seen)); }
