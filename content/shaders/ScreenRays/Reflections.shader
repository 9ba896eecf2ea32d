// Stored surfaces mirror what else is in the picture.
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
uniform float SSR_BRDFBias; // the share of rough surfaces' widest directions that is left out
uniform float _FadeDistance;
out vec4 color; // where the ray ends, how much of the fading distance is left there, 1 when there is something

const float Matte = 0.45; // such surfaces mirror no more than the mean of their surroundings

void main()
{
    color = vec4(0.0);
    ivec2 pixel = ivec2(gl_FragCoord.xy / _SSRFilterDownsample);
    float depth = texelFetch(_CameraDepthTexture, pixel, 0).r;
    vec4 stored = texelFetch(_NormalTexture, pixel, 0);
    if (depth >= 1.0 || stored.a < Matte)
        return;
    vec3 normal = NormalAt(pixel);
    vec3 place = PlaceOf(uv, depth);
    vec3 toEye = normalize(_WorldSpaceCameraPos.xyz - place);
    vec2 noise = Noise(_SSRBlueNoise, pixel);
    noise.y *= 1.0 - SSR_BRDFBias;
    float roughness = (1.0 - stored.a) * (1.0 - stored.a), square = roughness * roughness;
    float cosine = sqrt((1.0 - noise.y) / (1.0 + (square - 1.0) * noise.y)), sine = sqrt(max(1.0 - cosine * cosine, 0.0));
    vec3 facet = Around(normal, vec3(sine * cos(noise.x * 6.2831853), sine * sin(noise.x * 6.2831853), cosine));
    vec3 way = reflect(-toEye, facet);
    way = dot(way, normal) > 0.0 ? way : reflect(-toEye, normal);
    vec2 met;
    float share;
    float lift = 0.002 * distance(place, _WorldSpaceCameraPos.xyz) + 0.005;
    if (FollowRay(place + normal * lift, way, _FadeDistance, met, share))
        color = vec4(met, 1.0 - share, 1.0);
}

@pass Resolve
@depth off
@include "FullScreen.glsl"
uniform sampler2D _RaycastTexture, _SceneTexture;
out vec4 color; // the mirrored light times how surely it is known

void main()
{
    ivec2 place = ivec2(gl_FragCoord.xy), last = textureSize(_RaycastTexture, 0) - 1;
    color = vec4(0.0);
    // The neighbours' rays have met things that this one may as well have.
    for (int i = 0; i < 5; i++)
    {
        ivec2 offset = i == 4 ? ivec2(0) : ivec2(i & 1, i >> 1) * 2 - 1;
        vec4 ray = texelFetch(_RaycastTexture, clamp(place + offset, ivec2(0), last), 0);
        vec2 edge = clamp((0.5 - abs(ray.xy - 0.5)) * 10.0, 0.0, 1.0);
        float sure = ray.a * edge.x * edge.y * clamp(ray.b * 4.0, 0.0, 1.0);
        vec3 light = min(textureLod(_SceneTexture, ray.xy, 0.0).rgb, 32.0);
        color += vec4(light, 1.0) * (sure * (i == 4 ? 0.4 : 0.15));
    }
}

@include "MeanOverFrames.glsl"

// The surface has the light of its far surroundings already: what is known better takes its place.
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
uniform float _SSRShare; // how much of the effect there is
out vec4 color;

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 known = texture(_SSRCombineInput, uv) * _SSRShare;
    color = vec4(0.0);
    if (known.a <= 0.0)
        return;
    vec4 stored = texelFetch(_NormalTexture, pixel, 0);
    float metallic;
    vec3 normal = UnpackNormalAndMetallic(stored.rgb, metallic);
    vec3 position = PlaceOf(uv, texelFetch(_CameraDepthTexture, pixel, 0).r), toEye = normalize(_WorldSpaceCameraPos.xyz - position);
    vec3 base = mix(vec3(0.04), UnpackAlbedo(texelFetch(_SSRAbedo, pixel, 0).rgb), metallic);
    vec2 mirrors = texture(_SSRFG, vec2(clamp(dot(normal, toEye), 0.0, 1.0), 1.0 - stored.a)).rg;
    vec3 surroundings = Reflection(position, reflect(-toEye, normal), 1.0 - stored.a);
    vec3 change = known.rgb * _SSRIntensity - surroundings * known.a;
    color = vec4(change * (base * mirrors.x + mirrors.y) * AirBefore(position).a, 0.0);
}
