// Lights the stored surfaces of the deferred path. The stencil holds the material of each pixel, 32 lit or 64 simply lit, and 16
// where it lies in the reach of a lamp of the present draw.
@switches _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHTS _ADDITIONAL_LIGHT_SHADOWS
@switches _NO_MAIN_LIGHT _LIGHT_LAYERS _DEFERRED_MAIN_LIGHT
@keywords _LIGHT_COOKIES _TRANSPARENT_SHADOWS _TRANSPARENT_LAMP_SHADOWS
#include "Camera.glsl"
#include "Object.glsl"
#include "Lights.glsl"
#include "Surface.glsl"
#define IN_FOG false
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
    gl_Position = OnScreen(CornerOfVolume(LampAt(_FirstLamp + gl_InstanceID), inPosition));
}

@fragment
void main() { }

@pass Lamp
@cull front
@depth GreaterEqual keep
@clip off
@stencil ref=16 read=16 write=16 compare=Equal pass=Zero zfail=Zero
@blend One One Zero One

@vertex
#include "Vertex.glsl"
#include "LampVolume.glsl"
flat out int lampIndex;

void main()
{
    lampIndex = _FirstLamp + gl_InstanceID;
    gl_Position = OnScreen(CornerOfVolume(LampAt(lampIndex), inPosition));
}

@fragment
#include "Lighting.glsl"
#include "StoredSurface.glsl"
#include "LampVolume.glsl"
flat in int lampIndex;
out vec4 color;

void main()
{
    StoredLamp lamp = LampAt(lampIndex);
    vec3 position;
    Surface s = StoredSurface(position);
    vec3 way = lamp.place.xyz - position;
    float squared = dot(way, way);
    vec3 toLight = way * inversesqrt(max(squared, 0.0001));
    float share = Attenuation(lamp.attenuation, lamp.direction.xyz, toLight, squared);
    if (!SharesLayer(uint(lamp.color.a)))
        share = 0.0;
    vec3 light = lamp.color.rgb * share;
    if (lamp.direction.w >= 0.0)
    {
        uint number = uint(lamp.direction.w);
        light *= AdditionalLightShadow(number, position);
#ifdef _LIGHT_COOKIES
        light *= AdditionalLightCookie(number, position);
#endif
    }
    color = vec4(ThroughAir(Reflected(s, ToEye(position), toLight, light), vec3(0.0), position), 0.0);
}

// One directional light, which reaches the whole picture.
@pass Sun
@cull off
@depth off
@stencil ref=0 read=96 write=0 compare=NotEqual
@blend One One Zero One

@vertex
#include "Vertex.glsl"
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }

@fragment
#include "Lighting.glsl"
#include "StoredSurface.glsl"
uniform int _LightLayerMask;
out vec4 color;

void main()
{
    vec3 position;
    Surface s = StoredSurface(position);
    vec3 light = _DEFERRED_MAIN_LIGHT ? MainLight(s, position) : _MainLightColor.rgb;
    if (!SharesLayer(uint(_LightLayerMask)))
        light = vec3(0.0);
    color = vec4(ThroughAir(Reflected(s, ToEye(position), _MainLightPosition.xyz, light), vec3(0.0), position), 0.0);
}
