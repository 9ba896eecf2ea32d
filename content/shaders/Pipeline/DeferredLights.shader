// Lights the stored surfaces of the deferred path. The stencil holds the material of each pixel, 32 lit or 64 simply lit, and 16
// where it lies in the reach of a lamp of the present draw.
@switches _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHTS _ADDITIONAL_LIGHT_SHADOWS
@switches _NO_MAIN_LIGHT _LIGHT_LAYERS _DEFERRED_MAIN_LIGHT
@keywords _LIGHT_COOKIES _TRANSPARENT_SHADOWS _TRANSPARENT_LAMP_SHADOWS
#include "Camera.glsl"
#include "Object.glsl"
#include "Lights.glsl"
#include "Surface.glsl"
#include "Air.glsl"

// A surface in reach has the volume's front before it and its back behind it, so it is turned over once.
@pass MarkReach
@cull off
@colormask 0
@depth LessEqual keep
@clip off
@stencil ref=0 read=96 write=16 compare=NotEqual zfail=Invert

@vertex
#include "Vertex.glsl"
#include "LampVolume.glsl"
void main()
{
    gl_Position = _ViewProjectionMatrix * vec4(CornerOfVolume(LampAt(_FirstLamp + gl_InstanceID), inPosition), 1.0);
}

@fragment
void main() { }

@pass LampOnLit
@stencil ref=48 read=112 write=16 compare=Equal pass=Zero zfail=Zero
@include "passes/DeferredLamp.glsl"

@pass LampOnSimpleLit
@stencil ref=80 read=112 write=16 compare=Equal pass=Zero zfail=Zero
@include "passes/DeferredLamp.glsl"

@pass SunOnLit
@stencil ref=32 read=96 write=0 compare=Equal
@include "passes/DeferredSun.glsl"

@pass SunOnSimpleLit
@stencil ref=64 read=96 write=0 compare=Equal
@include "passes/DeferredSun.glsl"
