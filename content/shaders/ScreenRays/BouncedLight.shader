// Screen space global illumination: lit surfaces on the screen light the surfaces around them.
@switches _HAS_HISTORY
@property texture2D _BlueNoise = gray
#include "Camera.glsl"

@pass Rays
@depth off
@include "FullScreen.glsl"
#include "GBufferPacking.glsl"
#include "ScreenRays.glsl"
out vec4 color;

const float MaxDistance = 12.0;

void main()
{
    color = vec4(0.0, 0.0, 0.0, 1.0);
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float depth = texelFetch(_CameraDepthTexture, pixel, 0).r;
    if (depth >= 1.0)
        return;
    vec3 normal = NormalAt(pixel);
    vec3 position = WorldPosition(uv, depth);
    vec2 noise = Noise(_BlueNoise, pixel);
    // Choose directions with a cosine distribution.
    float angle = noise.x * 6.2831853, radius = sqrt(noise.y);
    vec3 direction = RotateToNormal(normal, vec3(radius * cos(angle), radius * sin(angle), sqrt(1.0 - noise.y)));
    vec2 hit;
    float fraction;
    float bias = 0.002 * distance(position, _WorldSpaceCameraPos.xyz) + 0.01;
    if (TraceRay(position + normal * bias, direction, MaxDistance, hit, fraction))
        color.rgb = min(textureLod(_SceneTexture, hit, 0.0).rgb, 8.0) * (1.0 - fraction);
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
    vec3 position = WorldPosition(uv, texelFetch(_CameraDepthTexture, pixel, 0).r);
    vec3 albedo = UnpackAlbedo(texelFetch(_AbedoTexture, pixel, 0).rgb);
    vec3 light = texelFetch(_SSGICombineInput, pixel, 0).rgb * _SSGIIntensity;
    color = vec4(light * albedo * AirTo(position).a, 0.0);
}
