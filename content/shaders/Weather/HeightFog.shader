// Fog in the lowlands over all solid things and the sky.
@switches _USE_LIGHT_SHAFT_OCCLUSION ApplyVolumetricFog
#include "Camera.glsl"
#include "Air.glsl"
uniform mat4 ScreenToWorld; // from x and y in the picture times a distance, and the distance
uniform float FogSkyDistance;

@pass Scene
@depth off
@blend One SrcAlpha Zero One
@vertex
flat out HeightFogValues fog;
flat out float haze;
#define BRING fog = ReadHeightFog(), haze = _Haze.a
@include "Behind.glsl"
flat in HeightFogValues fog;
flat in float haze;
uniform sampler2D OcclusionTexture; // where things stand before the sun
out vec4 color;

// The share of the fog's light that the haze before it lets through: without it a fog far below would end in a sharp line at the horizon.
float ThroughHaze(float rise, float left)
{
    float density = max(fog.layers.x + fog.layers.y, 1e-20);
    float grows = -0.6931472 * rise * dot(fog.layers.xy, fog.layers.zw) / density;
    // Half of the light comes from nearer than this, in centimetres. At first as if the fog were as thick everywhere as at the eye.
    float middle = 0.5 * (1.0 - left) / density;
    float share = grows * middle;
    middle = abs(share) < 0.01 ? middle : log(max(1.0 + share, 0.01)) / grows;
    return exp2(haze * 0.01 * middle);
}

void main()
{
    float depth = DepthAt(uv);
    vec3 way = WayTo(depth);
    float away = length(way);
    color = HeightFogTowards(way / away, depth == 1.0 ? FogSkyDistance : away, fog);
    color = mix(vec4(0.0, 0.0, 0.0, 1.0), color, ThroughHaze(way.y / away, color.a));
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
