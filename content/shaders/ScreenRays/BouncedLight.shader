// Lit surfaces of the picture light those around them.
@switches _HAS_HISTORY
@property texture2D _BlueNoise = gray
#include "Camera.glsl"

@pass Rays
@depth off
@include "FullScreen.glsl"
#include "GBufferPacking.glsl"
#include "ScreenRays.glsl"
out vec4 color;

const float Reach = 12.0;

void main()
{
    color = vec4(0.0, 0.0, 0.0, 1.0);
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float depth = texelFetch(_CameraDepthTexture, pixel, 0).r;
    if (depth >= 1.0)
        return;
    vec3 normal = NormalAt(pixel);
    vec3 place = PlaceOf(uv, depth);
    vec2 noise = Noise(_BlueNoise, pixel);
    // Directions count by how much the surface faces them.
    float around = noise.x * 6.2831853, wide = sqrt(noise.y);
    vec3 way = Around(normal, vec3(wide * cos(around), wide * sin(around), sqrt(1.0 - noise.y)));
    vec2 met;
    float share;
    float lift = 0.002 * distance(place, _WorldSpaceCameraPos.xyz) + 0.01;
    if (FollowRay(place + normal * lift, way, Reach, met, share))
        color.rgb = min(textureLod(_SceneTexture, met, 0.0).rgb, 8.0) * (1.0 - share);
}

@include "MeanOverFrames.glsl"

@pass Combine
@depth off
@blend One One Zero One
@include "FullScreen.glsl"
#include "GBufferPacking.glsl"
#define IN_FOG false
#include "Air.glsl"
uniform sampler2D _SSGICombineInput, _AbedoTexture, _CameraDepthTexture;
uniform float _SSGIIntensity;
out vec4 color;

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec3 place = PlaceOf(uv, texelFetch(_CameraDepthTexture, pixel, 0).r);
    vec3 albedo = UnpackAlbedo(texelFetch(_AbedoTexture, pixel, 0).rgb);
    vec3 light = texelFetch(_SSGICombineInput, pixel, 0).rgb * _SSGIIntensity;
    color = vec4(light * albedo * AirBefore(place).a, 0.0);
}
