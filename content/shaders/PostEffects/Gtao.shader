// Darkens places that little light of the sky reaches, by how far their surroundings rise above them. The light of the sun and that of the
// air before them stay.
@property texture2D _BlueNoise = gray
@switches USE_NORMALBUFFER _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHT_SHADOWS IN_FOG UNEVEN_AIR
@keywords _USE_SKYLIGHT
#include "Camera.glsl"
#include "Lights.glsl"
uniform vec4 BufferSizeAndInvSize; // of the half-sized textures
uniform vec4 FadeRadiusMulAdd_FadeDistance_AttenFactor;
uniform vec4 WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness;
uniform vec4 ScreenToViewSpace;
uniform vec4 Power_Intensity_ScreenPixelsToSearch;

// The distance in two bytes, fine enough to tell a step from the ground.
vec2 PackDistance(float distance)
{
    float share = min(distance / FadeRadiusMulAdd_FadeDistance_AttenFactor.z, 1.0) * 255.0;
    return vec2(floor(share) / 255.0, fract(share));
}

float UnpackDistance(vec2 two) { return (two.x * 255.0 + two.y) / 255.0 * FadeRadiusMulAdd_FadeDistance_AttenFactor.z; }

// A direction in the world, as things before the eye are told here: to the right, down, away. Back it goes by the transposed matrix.
mat3 BeforeEye() { return mat3(1.0, 0.0, 0.0, 0.0, -1.0, 0.0, 0.0, 0.0, -1.0) * mat3(nbrp_MatrixV); }

// What is seen at a place of the picture, in pixels.
vec3 PlaceBeforeEye(vec2 pixel, float distance)
{
    return vec3(pixel * _ScreenSize.zw * ScreenToViewSpace.xy + ScreenToViewSpace.zw, 1.0) * distance;
}

@pass HorizonSearch
@depth off
@include "FullScreen.glsl"
#include "GBufferPacking.glsl"
uniform sampler2D GTAOSceneDepthTexture, NormalTexture;
uniform vec4 _NoiseOffset;
out vec4 color; // how much light arrives; the distance; how much the surface faces the sun

vec3 PlaceAt(ivec2 texel) { return PlaceBeforeEye(vec2(texel) + 0.5, DistanceOf(texelFetch(GTAOSceneDepthTexture, texel, 0).r)); }

// The way to the neighbour that belongs to the same surface, which is nearer than the one on the other side. A single blade of grass
// has none, with both of them behind it: it faces the eye.
vec3 Along(ivec2 texel, ivec2 step, vec3 place)
{
    vec3 back = place - PlaceAt(texel - step), ahead = PlaceAt(texel + step) - place;
    vec3 way = abs(back.z) < abs(ahead.z) ? back : ahead;
    return back.z * ahead.z < 0.0 && abs(way.z) > 30.0 * length(way.xy) ? vec3(way.xy, 0.0) : way;
}

vec3 Normal(ivec2 texel, vec3 place)
{
    if (!USE_NORMALBUFFER)
        return normalize(cross(Along(texel, ivec2(1, 0), place), Along(texel, ivec2(0, 1), place)));
    float metallic;
    return BeforeEye() * UnpackNormalAndMetallic(texelFetch(NormalTexture, texel, 0).rgb, metallic);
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
    vec3 place = PlaceAt(texel);
    vec3 toEye = -normalize(place);
    vec3 normal = Normal(texel, place);
    normal = dot(normal, toEye) < 0.0 ? -normal : normal;

    ivec2 noisePlace = ivec2(gl_FragCoord.xy) + ivec2(_NoiseOffset.xy);
    vec2 noise = vec2(texelFetch(_BlueNoise, noisePlace & 63, 0).r, texelFetch(_BlueNoise, (noisePlace + ivec2(29, 41)) & 63, 0).r);
    // The reach on the picture, in pixels.
    float reach = min(WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness.x / place.z, _ScreenSize.y * 0.25);
    vec2 turn = WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness.yz;
    float planes = round(3.1415927 / max(atan(turn.x, turn.y), 0.05));
    // Where it has faded away, nobody looks for it.
    int searched = place.z < FadeRadiusMulAdd_FadeDistance_AttenFactor.z ? int(planes) : 0;
    float first = noise.x * 3.1415927 / planes;
    vec2 way = vec2(cos(first), sin(first));
    float light = 0.0, most = 0.0;
    for (int plane = 0; plane < searched; plane++)
    {
        // How the surface lies in this plane: it cannot be lit from below itself.
        vec3 axis = normalize(cross(vec3(way.x, -way.y, 0.0), toEye));
        vec3 inPlane = normal - axis * dot(normal, axis);
        float size = max(length(inPlane), 1e-4);
        float tilt = clamp(dot(inPlane, toEye) / size, -1.0, 1.0);
        float turned = Angle(tilt) * (dot(inPlane, cross(toEye, axis)) < 0.0 ? -1.0 : 1.0);
        vec2 lowest = vec2(sin(turned), -sin(turned));
        vec2 horizon = lowest;
        for (int i = 0; i < steps; i++)
        {
            float share = (float(i) + 0.1 + 0.9 * noise.y) / float(steps);
            ivec2 offset = ivec2(round(way * (reach * share * share + 1.5)));
            for (int side = 0; side < 2; side++)
            {
                vec3 other = PlaceAt(clamp(side == 0 ? texel - offset : texel + offset, ivec2(0), last)) - place;
                float squared = dot(other, other);
                // What belongs to the surface hides nothing, though whole pixels are never quite in the plane.
                float above = dot(other, normal) * inversesqrt(max(squared, 1e-8)) * 8.0;
                float near = clamp(2.0 - squared * FadeRadiusMulAdd_FadeDistance_AttenFactor.w, 0.0, clamp(above, 0.0, 1.0));
                float height = mix(lowest[side], dot(other, toEye) * inversesqrt(max(squared, 1e-8)), near);
                // Behind a thin thing light comes in again.
                float behind = (1.0 - WorldRadiusAdj_SinDeltaAngle_CosDeltaAngle_Thickness.w) * 0.2;
                horizon[side] = height > horizon[side] ? height : mix(horizon[side], height, behind);
            }
        }
        vec2 angles = vec2(-Angle(horizon.x), Angle(horizon.y));
        angles = turned + vec2(max(angles.x - turned, -1.5707963), min(angles.y - turned, 1.5707963));
        vec2 seen = -cos(2.0 * angles - turned) + tilt + 2.0 * angles * sin(turned);
        light += size * 0.25 * (seen.x + seen.y);
        most += size * (tilt + turned * sin(turned));
        way = vec2(way.x * turn.y - way.y * turn.x, way.x * turn.x + way.y * turn.y);
    }
    float facing = dot(normal, BeforeEye() * _MainLightPosition.xyz);
    color = vec4(searched > 0 ? clamp(light / most, 0.0, 1.0) : 1.0, PackDistance(place.z), clamp(facing, 0.0, 1.0));
}

@pass Integration
@depth off
@include "FullScreen.glsl"
#include "Environment.glsl"
#include "Shadows.glsl"
uniform sampler2D AOInputTexture;
uniform vec4 _AmbientOcclusionParam; // w: how much the sun's light counts
out float color;

// The share of the sky in the light of a place.
float ShareOfSky(vec3 place, float facing)
{
    const vec3 Brightness = vec3(0.2126, 0.7152, 0.0722);
    vec3 position = _WorldSpaceCameraPos.xyz + place * BeforeEye();
    float sun = dot(_MainLightColor.rgb, Brightness) * facing * MainLightShadow(position) * _AmbientOcclusionParam.w;
    float sky = dot(AmbientLight(vec3(0.0, 1.0, 0.0)), Brightness);
    return sky / max(sky + sun, 1e-5);
}

// What is hidden from the whole sky is still lit by its surroundings: grass in the shade is not black.
const float Returned = 0.4;

// The mean of the neighbours on the same surface.
void main()
{
    ivec2 place = ivec2(gl_FragCoord.xy);
    ivec2 last = textureSize(AOInputTexture, 0) - 1;
    float distance = UnpackDistance(texelFetch(AOInputTexture, place, 0).gb);
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 9; i++)
    {
        vec4 other = texelFetch(AOInputTexture, clamp(place + ivec2(i % 3, i / 3) - 1, ivec2(0), last), 0);
        float weight = max(1.0 - abs(UnpackDistance(other.gb) - distance) / (distance * 0.03 + 0.02), 0.0) + 1e-4;
        sum += vec3(other.ra, 1.0) * weight;
    }
    sum.xy /= sum.z;
    float light = pow(sum.x, Power_Intensity_ScreenPixelsToSearch.x * 10.0);
    light += Returned * (1.0 - light) * (1.0 - light);
    float fade = clamp(distance * FadeRadiusMulAdd_FadeDistance_AttenFactor.x + FadeRadiusMulAdd_FadeDistance_AttenFactor.y, 0.0, 1.0);
    float strength = Power_Intensity_ScreenPixelsToSearch.y * (1.0 - fade);
    strength *= ShareOfSky(PlaceBeforeEye(gl_FragCoord.xy * 2.0, distance), sum.y);
    color = clamp(1.0 - (1.0 - light) * strength, 0.0, 1.0);
}

@pass Apply
@depth off
@blend One Src1Color Zero One
@include "FullScreen.glsl"
#include "Air.glsl"
uniform sampler2D _ScreenSpaceOcclusionTexture, AOInputTexture, GTAOSceneDepthTexture;
layout(location = 0, index = 0) out vec4 color;
layout(location = 0, index = 1) out vec4 left;

float DistanceAt(ivec2 texel) { return UnpackDistance(texelFetch(AOInputTexture, texel, 0).gb); }

// Of the four texels around a pixel those count that lie on its surface.
void main()
{
    float depth = texelFetch(GTAOSceneDepthTexture, ivec2(gl_FragCoord.xy), 0).r;
    float distance = DistanceOf(depth);
    vec2 place = uv * BufferSizeAndInvSize.xy - 0.5;
    vec2 f = fract(place);
    ivec2 size = textureSize(AOInputTexture, 0), middle = ivec2(floor(place)) + 1;
    // Of an odd size the halved one has less than half, so uv would find other ones.
    vec4 light = textureGather(_ScreenSpaceOcclusionTexture, vec2(middle) / vec2(size));
    ivec2 low = max(middle - 1, ivec2(0)), high = min(middle, size - 1);
    vec4 distances = vec4(DistanceAt(ivec2(low.x, high.y)), DistanceAt(high), DistanceAt(ivec2(high.x, low.y)), DistanceAt(low));
    vec4 weights = vec4((1.0 - f.x) * f.y, f.x * f.y, f.x * (1.0 - f.y), (1.0 - f.x) * (1.0 - f.y)) + 0.02;
    weights /= abs(distances - min(distance, FadeRadiusMulAdd_FadeDistance_AttenFactor.z)) + 0.01 * distance;
    left = vec4(dot(light, weights) / dot(weights, vec4(1.0)));
    color = vec4(AirBefore(PlaceOf(uv, depth)).rgb * (1.0 - left.rgb), 0.0);
}
