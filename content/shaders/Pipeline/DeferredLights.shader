// Lights the stored surfaces of the deferred path. The stencil contains the material type of each pixel, 32 for lit or 64 for
// simple lit, and the bit 16 if the pixel is in range of a light of the current draw call.
@switches _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHTS _ADDITIONAL_LIGHT_SHADOWS
@switches _NO_MAIN_LIGHT _LIGHT_LAYERS _DEFERRED_MAIN_LIGHT
@keywords _LIGHT_COOKIES _TRANSPARENT_SHADOWS _TRANSPARENT_LAMP_SHADOWS
#include "Camera.glsl"
#include "Object.glsl"
#include "Lights.glsl"
#include "Surface.glsl"
#define IN_FOG false
#include "Air.glsl"

// A surface is in range if it is behind the front and in front of the back of the light's volume. The stencil bit is then
// inverted once.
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
    gl_Position = WorldToClip(VolumeVertex(LightAt(_FirstLamp + gl_InstanceID), inPosition));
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
flat out int lightIndex;

void main()
{
    lightIndex = _FirstLamp + gl_InstanceID;
    gl_Position = WorldToClip(VolumeVertex(LightAt(lightIndex), inPosition));
}

@fragment
#include "Lighting.glsl"
#include "StoredSurface.glsl"
#include "LampVolume.glsl"
flat in int lightIndex;
out vec4 color;

void main()
{
    StoredLight source = LightAt(lightIndex);
    vec3 position;
    Surface s = ReadStoredSurface(position);
    vec3 offset = source.position.xyz - position;
    float squaredDistance = dot(offset, offset);
    vec3 toLight = offset * inversesqrt(max(squaredDistance, 0.0001));
    float attenuation = Attenuation(source.attenuation, source.direction.xyz, toLight, squaredDistance);
    if (!SharesLayer(uint(source.color.a)))
        attenuation = 0.0;
    vec3 light = source.color.rgb * attenuation;
    if (source.direction.w >= 0.0)
    {
        uint index = uint(source.direction.w);
        light *= AdditionalLightShadow(index, position);
#ifdef _LIGHT_COOKIES
        light *= AdditionalLightCookie(index, position);
#endif
    }
    color = vec4(ApplyAir(ReflectedLight(s, ToCamera(position), toLight, light), vec3(0.0), position), 0.0);
}

// A directional light, which affects the whole screen.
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
    Surface s = ReadStoredSurface(position);
    vec3 light = _DEFERRED_MAIN_LIGHT ? MainLight(s, position) : _MainLightColor.rgb;
    if (!SharesLayer(uint(_LightLayerMask)))
        light = vec3(0.0);
    color = vec4(ApplyAir(ReflectedLight(s, ToCamera(position), _MainLightPosition.xyz, light), vec3(0.0), position), 0.0);
}
