// Height fog over all opaque objects and the sky.
@switches _USE_LIGHT_SHAFT_OCCLUSION ApplyVolumetricFog
#include "Camera.glsl"
#include "Air.glsl"
uniform mat4 ScreenToWorld; // from screen x and y multiplied by a distance, and the distance
uniform float FogSkyDistance;

@pass Scene
@depth off
@blend One SrcAlpha Zero One
@vertex
flat out HeightFogValues fog;
flat out float haze;
#define SET_CONSTANTS fog = ReadHeightFog(), haze = _Haze.a
@include "Behind.glsl"
flat in HeightFogValues fog;
flat in float haze;
uniform sampler2D OcclusionTexture; // objects in front of the sun
out vec4 color;

// Returns the fraction of the fog's light that passes the haze in front of it. Without this factor, fog far below the camera
// would end in a sharp line at the horizon.
float HazeTransmittance(float rise, float transmittance)
{
    float density = max(fog.layers.x + fog.layers.y, 1e-20);
    float growth = -0.6931472 * rise * dot(fog.layers.xy, fog.layers.zw) / density;
    // Find the distance in centimeters from which half of the fog's light comes, first for a constant density, then corrected
    // for the falloff.
    float halfDistance = 0.5 * (1.0 - transmittance) / density;
    float ratio = growth * halfDistance;
    halfDistance = abs(ratio) < 0.01 ? halfDistance : log(max(1.0 + ratio, 0.01)) / growth;
    return exp2(haze * 0.01 * halfDistance);
}

void main()
{
    float depth = DepthAt(uv);
    vec3 ray = ViewRay(depth);
    float distance = length(ray);
    color = HeightFogAlong(ray / distance, depth == 1.0 ? FogSkyDistance : distance, fog);
    color = mix(vec4(0.0, 0.0, 0.0, 1.0), color, HazeTransmittance(ray.y / distance, color.a));
    if (_USE_LIGHT_SHAFT_OCCLUSION)
        color.rgb *= texture(OcclusionTexture, uv).r;
}

// Draws the fog over one face of a sky cubemap.
@pass Capture
@depth off
@blend One SrcAlpha Zero One
@include "FullScreen.glsl"
out vec4 color;

void main()
{
    vec3 ray = (ScreenToWorld * vec4((uv * 2.0 - 1.0) * FogSkyDistance, FogSkyDistance, 0.0)).xyz;
    float distance = length(ray);
    HeightFogValues fog = ReadHeightFog();
    // The cubemap is captured at height 0, regardless of the camera height.
    fog.limits.z = max(-ExponentialFogParameters3.z, 0.0);
    color = HeightFogAlong(ray / distance, distance, fog);
}
