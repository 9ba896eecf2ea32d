// The start of user interface shaders. Each of their passes includes "passes/UI.glsl".
@switches _IN_SCENE ApplyVolumetricFog UNEVEN_AIR CLOUD_SHADE
#include "Camera.glsl"
#include "Object.glsl"
#include "Air.glsl"
#include "SeenColors.glsl"
