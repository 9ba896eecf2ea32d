// What shaders of the UI begin with: its vertices, and its fixed state, which belongs into each of their passes.
#include "Camera.glsl"
#include "Object.glsl"

// Colours of the UI are picked as seen; light adds up.
vec3 Light(vec3 seen) { return mix(seen / 12.92, pow((seen + 0.055) / 1.055, vec3(2.4)), step(0.04045, seen)); }
