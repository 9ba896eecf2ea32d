// What shaders of smoke, flames, lines and the like begin with. Their colours are a mean between two kinds: what is lit by its
// surroundings and hides what is behind it, and what shines by itself. The pass begins with "passes/Effect.glsl".
@queue Transparent
@property color _BaseColor = 1 1 1 1
@property float _Glow = 0 // its own light: 0 for smoke, 1 for a picture as it is, more for flames
@property float _Cover = 1 // the share of its opacity that hides what is behind it: 0 only adds light
@property float _Cull = 0
@property float _SoftDistance = 0.5 // how far behind it things begin to cut it off
@switches _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHTS _ADDITIONAL_LIGHT_SHADOWS
@switches _NO_MAIN_LIGHT _LIGHT_LAYERS ApplyVolumetricFog UNEVEN_AIR CLOUD_SHADE
@keywords _USE_SKYLIGHT
#include "Camera.glsl"
#include "Time.glsl"
#include "Object.glsl"
#include "Lights.glsl"
#include "Surface.glsl"
#include "Air.glsl"
