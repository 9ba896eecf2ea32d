// The start of effect shaders for smoke, flames, lines and similar objects. Their color blends between lit, covering smoke and
// self-illuminated, additive light. Include "passes/Effect.glsl" for the pass.
@queue Transparent
@property color _BaseColor = 1 1 1 1
@property float _Glow = 0 // emission: 0 for smoke, 1 for the unchanged texture color, more for flames
@property float _Cover = 1 // the fraction of the opacity that hides the background; 0 only adds light
@property float _Cull = 0
@property float _SoftDistance = 0.5 // the distance to objects behind the effect at which it starts to fade out
@switches _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHTS _ADDITIONAL_LIGHT_SHADOWS
@switches _NO_MAIN_LIGHT _LIGHT_LAYERS ApplyVolumetricFog UNEVEN_AIR CLOUD_SHADE
@keywords _USE_SKYLIGHT
#include "Camera.glsl"
#include "Time.glsl"
#include "Object.glsl"
#include "Lights.glsl"
#include "Surface.glsl"
#include "Air.glsl"
