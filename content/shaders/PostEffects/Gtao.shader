// Ground truth ambient occlusion: darkens pixels whose surroundings hide a part of the sky. It does not affect sunlight and the
// air in front of a surface.
@property texture2D _BlueNoise = gray
@switches USE_NORMALBUFFER _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHT_SHADOWS
@switches IN_FOG UNEVEN_AIR
@keywords _USE_SKYLIGHT
#include "Camera.glsl"
#include "Lights.glsl"
uniform vec4 BufferSizeAndInvSize; // the size of the half-resolution textures
uniform vec4 FadeRadiusMulAdd_FadeDistance_AttenFactor;
uniform vec4 WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness;
uniform vec4 ScreenToViewSpace;
uniform vec4 Power_Intensity_ScreenPixelsToSearch;

// Encodes a distance in two bytes.
vec2 PackDistance(float distance)
{
    float value = min(distance / FadeRadiusMulAdd_FadeDistance_AttenFactor.z, 1.0) * 255.0;
    return vec2(floor(value) / 255.0, fract(value));
}

float UnpackDistance(vec2 bytes) { return (bytes.x * 255.0 + bytes.y) / 255.0 * FadeRadiusMulAdd_FadeDistance_AttenFactor.z; }

// Returns the matrix from world directions to the view axes of this shader: right, down, forward. The transposed matrix is its
// inverse.
mat3 WorldToView() { return mat3(1.0, 0.0, 0.0, 0.0, -1.0, 0.0, 0.0, 0.0, -1.0) * mat3(nbrp_MatrixV); }

// Returns the view position of a pixel at a distance.
vec3 ViewPosition(vec2 pixel, float distance)
{
    return vec3(pixel * _ScreenSize.zw * ScreenToViewSpace.xy + ScreenToViewSpace.zw, 1.0) * distance;
}

@pass HorizonSearch
@depth off
@include "FullScreen.glsl"
#include "GBufferPacking.glsl"
uniform sampler2D GTAOSceneDepthTexture, NormalTexture;
uniform vec4 _NoiseOffset;
out vec4 color; // r: the visibility of the sky, gb: the distance, a: the cosine between the normal and the sun

vec3 PositionAt(ivec2 texel)
{
    return ViewPosition(vec2(texel) + 0.5, ViewDistance(texelFetch(GTAOSceneDepthTexture, texel, 0).r));
}

// Returns the vector to the neighbor on the same surface, which is the one with the closer depth. If both neighbors are behind
// the pixel, as for a blade of grass, the surface is assumed to face the camera.
vec3 SurfaceStep(ivec2 texel, ivec2 step, vec3 position)
{
    vec3 back = position - PositionAt(texel - step), ahead = PositionAt(texel + step) - position;
    vec3 offset = abs(back.z) < abs(ahead.z) ? back : ahead;
    return back.z * ahead.z < 0.0 && abs(offset.z) > 30.0 * length(offset.xy) ? vec3(offset.xy, 0.0) : offset;
}

vec3 Normal(ivec2 texel, vec3 position)
{
    if (!USE_NORMALBUFFER)
        return normalize(cross(SurfaceStep(texel, ivec2(1, 0), position), SurfaceStep(texel, ivec2(0, 1), position)));
    float metallic;
    return WorldToView() * UnpackNormalAndMetallic(texelFetch(NormalTexture, texel, 0).rgb, metallic);
}

float Angle(float cosine)
{
    float x = abs(cosine);
    float angle = (1.5707963 - 0.1565827 * x) * sqrt(max(1.0 - x, 0.0));
    return cosine < 0.0 ? 3.1415927 - angle : angle;
}

void main()
{
    const int steps = 3;
    ivec2 texel = ivec2(gl_FragCoord.xy) * 2;
    ivec2 last = textureSize(GTAOSceneDepthTexture, 0) - 1;
    vec3 position = PositionAt(texel);
    vec3 toCamera = -normalize(position);
    vec3 normal = Normal(texel, position);
    normal = dot(normal, toCamera) < 0.0 ? -normal : normal;

    ivec2 noiseTexel = ivec2(gl_FragCoord.xy) + ivec2(_NoiseOffset.xy);
    vec2 noise = vec2(texelFetch(_BlueNoise, noiseTexel & 63, 0).r,
        texelFetch(_BlueNoise, (noiseTexel + ivec2(29, 41)) & 63, 0).r);
    // The search radius in pixels.
    float radius = min(WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness.x / position.z, _ScreenSize.y * 0.25);
    vec2 rotation = WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness.yz;
    float planes = round(3.1415927 / max(atan(rotation.x, rotation.y), 0.05));
    // Skip distant pixels, where the effect has faded out.
    int searchedPlanes = position.z < FadeRadiusMulAdd_FadeDistance_AttenFactor.z ? int(planes) : 0;
    float first = noise.x * 3.1415927 / planes;
    vec2 direction = vec2(cos(first), sin(first));
    float light = 0.0, maxLight = 0.0;
    for (int plane = 0; plane < searchedPlanes; plane++)
    {
        // Project the normal into the search plane. It defines the lowest possible horizon.
        vec3 axis = normalize(cross(vec3(direction.x, -direction.y, 0.0), toCamera));
        vec3 inPlane = normal - axis * dot(normal, axis);
        float size = max(length(inPlane), 1e-4);
        float tilt = clamp(dot(inPlane, toCamera) / size, -1.0, 1.0);
        float normalAngle = Angle(tilt) * (dot(inPlane, cross(toCamera, axis)) < 0.0 ? -1.0 : 1.0);
        vec2 lowest = vec2(sin(normalAngle), -sin(normalAngle));
        vec2 horizon = lowest;
        for (int i = 0; i < steps; i++)
        {
            float fraction = (float(i) + 0.1 + 0.9 * noise.y) / float(steps);
            ivec2 offset = ivec2(round(direction * (radius * fraction * fraction + 1.5)));
            for (int side = 0; side < 2; side++)
            {
                vec3 toSample = PositionAt(clamp(side == 0 ? texel - offset : texel + offset, ivec2(0), last)) - position;
                float squared = dot(toSample, toSample);
                // Ignore samples close to the surface plane, because depth values are not precise enough.
                float elevation = dot(toSample, normal) * inversesqrt(max(squared, 1e-8)) * 8.0;
                float weight = clamp(2.0 - squared * FadeRadiusMulAdd_FadeDistance_AttenFactor.w, 0.0,
                    clamp(elevation, 0.0, 1.0));
                float height = mix(lowest[side], dot(toSample, toCamera) * inversesqrt(max(squared, 1e-8)), weight);
                // Thin objects only hide a part of the light behind them.
                float thinness = (1.0 - WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness.w) * 0.2;
                horizon[side] = height > horizon[side] ? height : mix(horizon[side], height, thinness);
            }
        }
        vec2 angles = vec2(-Angle(horizon.x), Angle(horizon.y));
        angles = normalAngle + vec2(max(angles.x - normalAngle, -1.5707963), min(angles.y - normalAngle, 1.5707963));
        vec2 arcs = -cos(2.0 * angles - normalAngle) + tilt + 2.0 * angles * sin(normalAngle);
        light += size * 0.25 * (arcs.x + arcs.y);
        maxLight += size * (tilt + normalAngle * sin(normalAngle));
        direction = vec2(direction.x * rotation.y - direction.y * rotation.x,
            direction.x * rotation.x + direction.y * rotation.y);
    }
    float facing = dot(normal, WorldToView() * _MainLightPosition.xyz);
    color = vec4(searchedPlanes > 0 ? clamp(light / maxLight, 0.0, 1.0) : 1.0, PackDistance(position.z),
        clamp(facing, 0.0, 1.0));
}

@pass Integration
@depth off
@include "FullScreen.glsl"
#include "Environment.glsl"
#include "Shadows.glsl"
uniform sampler2D AOInputTexture;
uniform vec4 _AmbientOcclusionParam; // w: the influence of sunlight
out float color;

// Returns the fraction of the sky in the light of a surface.
float SkyFraction(vec3 viewPosition, float facing)
{
    const vec3 Brightness = vec3(0.2126, 0.7152, 0.0722);
    vec3 position = _WorldSpaceCameraPos.xyz + viewPosition * WorldToView();
    float sun = dot(_MainLightColor.rgb, Brightness) * facing * MainLightShadow(position) * _AmbientOcclusionParam.w;
    float sky = dot(AmbientLight(vec3(0.0, 1.0, 0.0)), Brightness);
    return sky / max(sky + sun, 1e-5);
}

// Fully occluded surfaces still receive light from their surroundings. Without it, grass in the shade would be black.
const float IndirectLight = 0.4;

// Averages the neighbors on the same surface.
void main()
{
    ivec2 texel = ivec2(gl_FragCoord.xy);
    ivec2 last = textureSize(AOInputTexture, 0) - 1;
    float distance = UnpackDistance(texelFetch(AOInputTexture, texel, 0).gb);
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 9; i++)
    {
        vec4 neighbor = texelFetch(AOInputTexture, clamp(texel + ivec2(i % 3, i / 3) - 1, ivec2(0), last), 0);
        float weight = max(1.0 - abs(UnpackDistance(neighbor.gb) - distance) / (distance * 0.03 + 0.02), 0.0) + 1e-4;
        sum += vec3(neighbor.ra, 1.0) * weight;
    }
    sum.xy /= sum.z;
    float light = pow(sum.x, Power_Intensity_ScreenPixelsToSearch.x * 10.0);
    light += IndirectLight * (1.0 - light) * (1.0 - light);
    float fade = clamp(distance * FadeRadiusMulAdd_FadeDistance_AttenFactor.x + FadeRadiusMulAdd_FadeDistance_AttenFactor.y,
        0.0, 1.0);
    float strength = Power_Intensity_ScreenPixelsToSearch.y * (1.0 - fade);
    strength *= SkyFraction(ViewPosition(gl_FragCoord.xy * 2.0, distance), sum.y);
    color = clamp(1.0 - (1.0 - light) * strength, 0.0, 1.0);
}

@pass Apply
@depth off
@blend One Src1Color Zero One
@include "FullScreen.glsl"
#include "Air.glsl"
uniform sampler2D _ScreenSpaceOcclusionTexture, AOInputTexture, GTAOSceneDepthTexture;
layout(location = 0, index = 0) out vec4 color;
layout(location = 0, index = 1) out vec4 backgroundFraction;

float DistanceAt(ivec2 texel) { return UnpackDistance(texelFetch(AOInputTexture, texel, 0).gb); }

// Interpolates the half-resolution result. Texels at a similar distance have more weight.
void main()
{
    float depth = texelFetch(GTAOSceneDepthTexture, ivec2(gl_FragCoord.xy), 0).r;
    float distance = ViewDistance(depth);
    vec2 position = uv * BufferSizeAndInvSize.xy - 0.5;
    vec2 f = fract(position);
    ivec2 size = textureSize(AOInputTexture, 0), center = ivec2(floor(position)) + 1;
    // If the full size is odd, the texture sizes do not match exactly. Address the texels directly instead of using uv.
    vec4 light = textureGather(_ScreenSpaceOcclusionTexture, vec2(center) / vec2(size));
    ivec2 low = max(center - 1, ivec2(0)), high = min(center, size - 1);
    vec4 distances = vec4(DistanceAt(ivec2(low.x, high.y)), DistanceAt(high), DistanceAt(ivec2(high.x, low.y)),
        DistanceAt(low));
    vec4 weights = vec4((1.0 - f.x) * f.y, f.x * f.y, f.x * (1.0 - f.y), (1.0 - f.x) * (1.0 - f.y)) + 0.02;
    weights /= abs(distances - min(distance, FadeRadiusMulAdd_FadeDistance_AttenFactor.z)) + 0.01 * distance;
    backgroundFraction = vec4(dot(light, weights) / dot(weights, vec4(1.0)));
    color = vec4(AirTo(WorldPosition(uv, depth)).rgb * (1.0 - backgroundFraction.rgb), 0.0);
}
