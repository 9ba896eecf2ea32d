// Screen space reflections for the deferred path.
@switches _HAS_HISTORY
@keywords _USE_SKYLIGHT _REFLECTION_BOXES _REFLECTION_PROBE_BLENDING _REFLECTION_PROBE_BOX_PROJECTION
@property texture2D _SSRBlueNoise = gray
@property texture2D _SSRFG = white
#include "Camera.glsl"
uniform float _SSRFilterDownsample;

@pass Rays
@depth off
@include "FullScreen.glsl"
#include "GBufferPacking.glsl"
#include "ScreenRays.glsl"
uniform float SSR_BRDFBias; // the fraction of the widest ray directions that is skipped for rough surfaces
uniform float _FadeDistance;
out vec4 color; // xy: the screen position of the hit, z: the remaining fraction of the fade distance, w: 1 for a hit

const float Matte = 0.45; // Surfaces with a lower smoothness only reflect the ambient light.

void main()
{
    color = vec4(0.0);
    ivec2 pixel = ivec2(gl_FragCoord.xy / _SSRFilterDownsample);
    float depth = texelFetch(_CameraDepthTexture, pixel, 0).r;
    vec4 stored = texelFetch(_NormalTexture, pixel, 0);
    if (depth >= 1.0 || stored.a < Matte)
        return;
    vec3 normal = NormalAt(pixel);
    vec3 position = WorldPosition(uv, depth);
    vec3 toCamera = normalize(_WorldSpaceCameraPos.xyz - position);
    vec2 noise = Noise(_SSRBlueNoise, pixel);
    noise.y *= 1.0 - SSR_BRDFBias;
    float roughness = (1.0 - stored.a) * (1.0 - stored.a), square = roughness * roughness;
    float cosine = sqrt((1.0 - noise.y) / (1.0 + (square - 1.0) * noise.y)), sine = sqrt(max(1.0 - cosine * cosine, 0.0));
    vec3 facet = RotateToNormal(normal, vec3(sine * cos(noise.x * 6.2831853), sine * sin(noise.x * 6.2831853), cosine));
    vec3 direction = reflect(-toCamera, facet);
    direction = dot(direction, normal) > 0.0 ? direction : reflect(-toCamera, normal);
    vec2 hit;
    float fraction;
    float bias = 0.002 * distance(position, _WorldSpaceCameraPos.xyz) + 0.005;
    if (TraceRay(position + normal * bias, direction, _FadeDistance, hit, fraction))
        color = vec4(hit, 1.0 - fraction, 1.0);
}

@pass Resolve
@depth off
@include "FullScreen.glsl"
uniform sampler2D _RaycastTexture, _SceneTexture;
out vec4 color; // rgb: the reflected light, multiplied by its confidence in a

void main()
{
    ivec2 texel = ivec2(gl_FragCoord.xy), last = textureSize(_RaycastTexture, 0) - 1;
    color = vec4(0.0);
    // Also use the hits of neighboring rays.
    for (int i = 0; i < 5; i++)
    {
        ivec2 offset = i == 4 ? ivec2(0) : ivec2(i & 1, i >> 1) * 2 - 1;
        vec4 ray = texelFetch(_RaycastTexture, clamp(texel + offset, ivec2(0), last), 0);
        vec2 edge = clamp((0.5 - abs(ray.xy - 0.5)) * 10.0, 0.0, 1.0);
        float confidence = ray.a * edge.x * edge.y * clamp(ray.b * 4.0, 0.0, 1.0);
        vec3 light = min(textureLod(_SceneTexture, ray.xy, 0.0).rgb, 32.0);
        color += vec4(light, 1.0) * (confidence * (i == 4 ? 0.4 : 0.15));
    }
}

@include "MeanOverFrames.glsl"

// The surface already contains the environment reflection. Replace it where the screen space reflection is known.
@pass Combine
@depth off
@blend One One Zero One
@include "FullScreen.glsl"
#include "GBufferPacking.glsl"
#include "Environment.glsl"
#define IN_FOG false
#include "Air.glsl"
uniform sampler2D _SSRCombineInput, _SSRAbedo, _NormalTexture, _CameraDepthTexture;
uniform float _SSRIntensity;
uniform float _SSRShare; // the strength of the whole effect
out vec4 color;

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 reflection = texture(_SSRCombineInput, uv) * _SSRShare;
    color = vec4(0.0);
    if (reflection.a <= 0.0)
        return;
    vec4 stored = texelFetch(_NormalTexture, pixel, 0);
    float metallic;
    vec3 normal = UnpackNormalAndMetallic(stored.rgb, metallic);
    vec3 position = WorldPosition(uv, texelFetch(_CameraDepthTexture, pixel, 0).r);
    vec3 toCamera = normalize(_WorldSpaceCameraPos.xyz - position);
    vec3 base = mix(vec3(0.04), UnpackAlbedo(texelFetch(_SSRAbedo, pixel, 0).rgb), metallic);
    vec2 brdf = texture(_SSRFG, vec2(clamp(dot(normal, toCamera), 0.0, 1.0), 1.0 - stored.a)).rg;
    vec3 surroundings = Reflection(position, reflect(-toCamera, normal), 1.0 - stored.a);
    vec3 change = reflection.rgb * _SSRIntensity - surroundings * reflection.a;
    color = vec4(change * (base * brdf.x + brdf.y) * AirTo(position).a, 0.0);
}
