// What shaders of the UI begin with: its vertices, and its fixed state, which belongs into each of their passes.
@switches _IN_SCENE ApplyVolumetricFog UNEVEN_AIR CLOUD_SHADE
#include "Camera.glsl"
#include "Object.glsl"
#include "Air.glsl"
#include "SeenColors.glsl"
