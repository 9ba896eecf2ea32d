// Fog in the lowlands over all solid things and the sky.
@switches _USE_LIGHT_SHAFT_OCCLUSION ApplyVolumetricFog
#include "Camera.glsl"
#include "HeightFog.glsl"
uniform mat4 ScreenToWorld; // from x and y in the picture times a distance, and the distance
uniform float FogSkyDistance;

@pass Scene
@depth off
@blend One SrcAlpha Zero One
@include "FullScreen.glsl"
#include "Behind.glsl"
uniform sampler2D OcclusionTexture; // where things stand before the sun
out vec4 color;

void main()
{
    float depth = DepthAt(uv);
    vec3 way = WayTo(uv, depth);
    if (depth == 1.0)
        way *= FogSkyDistance / length(way);
    color = HeightFogOn(way);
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
    color = HeightFogOn(way);
}
