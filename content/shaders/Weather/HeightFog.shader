// Fog in the lowlands over all solid things and the sky.
@switches _USE_LIGHT_SHAFT_OCCLUSION ApplyVolumetricFog
#include "Camera.glsl"
#include "HeightFog.glsl"
uniform mat4 ScreenToWorld; // from x and y in the picture times a distance, and the distance
uniform float FogSkyDistance;

@pass Scene
@depth off
@blend One SrcAlpha Zero One
@vertex
flat out HeightFogValues fog;
#define BRING fog = ReadHeightFog()
@include "Behind.glsl"
flat in HeightFogValues fog;
uniform sampler2D OcclusionTexture; // where things stand before the sun
out vec4 color;

void main()
{
    float depth = DepthAt(uv);
    vec3 way = WayTo(depth);
    float away = length(way);
    color = HeightFogTowards(way / away, depth == 1.0 ? FogSkyDistance : away, fog);
    if (_USE_LIGHT_SHAFT_OCCLUSION)
        color.rgb *= texture(OcclusionTexture, uv).r;
}

// The same over one side of a picture of the sky.
@pass Capture
@depth off
@blend One SrcAlpha Zero One
@include "FullScreen.glsl"
out vec4 color;

void main()
{
    vec3 way = (ScreenToWorld * vec4((uv * 2.0 - 1.0) * FogSkyDistance, FogSkyDistance, 0.0)).xyz;
    float away = length(way);
    HeightFogValues fog = ReadHeightFog();
    // It is taken at height 0, wherever the camera is.
    fog.reach.z = max(-ExponentialFogParameters3.z, 0.0);
    color = HeightFogTowards(way / away, away, fog);
}
