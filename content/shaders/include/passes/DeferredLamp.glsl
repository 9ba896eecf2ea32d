// Adds the light of the draw's lamps to the pixels that are marked as being in their reach.
@cull front
@depth GreaterEqual keep
@clip off
@blend One One Zero One

@vertex
#include "Vertex.glsl"
#include "LampVolume.glsl"
flat out int lampIndex;

void main()
{
    lampIndex = _FirstLamp + gl_InstanceID;
    gl_Position = _ViewProjectionMatrix * vec4(CornerOfVolume(LampAt(lampIndex), inPosition), 1.0);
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
        light *= AdditionalLightShadow(number, position, toLight);
#ifdef _LIGHT_COOKIES
        light *= AdditionalLightCookie(number, position);
#endif
    }
    color = vec4(ThroughAir(Reflected(s, ToEye(position), toLight, light), vec3(0.0), position), 0.0);
}
