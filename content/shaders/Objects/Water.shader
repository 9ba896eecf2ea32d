// A lake with clear shallow water, dark deep water, waves of two sizes, and foam at the shore.
// To look out from under the water, transparent objects above the surface must be drawn before it. Therefore a lake for diving
// has two materials: one for the upper side, and one for the lower side in a queue after 3000.
@queue 2900 // before transparent objects above the surface
@property float _HiddenSide = 0 // the culled side: 0 none, 1 upper, 2 lower
@property texture2D _BumpMap = normal
@property float _BumpScale = 0.14
@property texture2D _LandMap = clear // alpha: the height of the land above the water, as in Objects/Ground
@property vector _LandArea = 0.0025 0.5 0.5 0
@include "ObjectShader.glsl"
#define MIRRORS_SCENE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#endif

@pass Forward
@tag LightMode UniversalForward
@cull _HiddenSide
@blend One Src1Color Zero One
@depth LessEqual keep
@include "passes/Points.glsl"

@fragment
#include "Lighting.glsl"
layout(location = 0, index = 0) out vec4 color;
layout(location = 0, index = 1) out vec4 backgroundFraction; // the fraction of the background that is visible

float DepthAt(vec3 position)
{
    float level = texture(_LandMap, position.xz * _LandArea.x + _LandArea.yz).a * 2.0 - 1.0;
    return max(-4.0 * level * abs(level), 0.0);
}

// Returns the transmittance of the water. Colors that are weak in the shore color are absorbed first.
vec3 WaterTransmittance(float depth)
{
    vec3 tint = g_WaterColorShore.rgb / max(max(g_WaterColorShore.r, g_WaterColorShore.g), max(g_WaterColorShore.b, 1e-4));
    return exp(-(1.0 - 0.72 * tint) * (depth * 1.3 * g_WaterParams1.z));
}

// Returns the foam of waves that approach the shore and break there. They start at the depth in g_WaveParams1.
float Breakers(float depth, vec3 position, float ripple)
{
    float proximity = clamp(1.0 - depth / g_WaveParams1.x, 0.0, 1.0);
    float phase = depth / g_WaveParams1.x * g_WaveParams1.z + g_SceneTime.z * 2.0
        + 0.15 * sin(dot(position.xz, vec2(0.35, 0.23))) + ripple;
    float crest = 1.0 - abs(fract(phase) * 2.0 - 1.0);
    return pow(crest, 12.0) * proximity * proximity * g_WaveParams1.w * 3.0;
}

void main()
{
    Point p = ReadPoint();
    vec3 offset = _WorldSpaceCameraPos.xyz - p.position;
    float distance = length(offset);
    // Seen from below, the water is in front of the surface, not behind it. Only the upper side of the mesh can be seen from
    // below.
    bool isAbove = gl_FrontFacing;
    if (!isAbove && p.normal.y < 0.5)
        discard;
    float depth = isAbove ? DepthAt(p.position) : distance;
    vec3 transmittance = WaterTransmittance(depth);
#ifdef TRANSPARENT_SHADOW_RECEIVER
    color = vec4(0.0);
    backgroundFraction = vec4(transmittance, 1.0);
    return;
#endif
    vec2 drift = vec2(0.4, 0.24) * g_SceneTime.y;
    vec3 largeWaves = UnpackNormal(texture(_BumpMap, p.uv + drift), _BumpScale);
    vec3 smallWaves = UnpackNormal(texture(_BumpMap, p.uv.yx * 2.7 - drift * 2.0), _BumpScale * 0.8);
    vec3 waves = largeWaves + smallWaves;
    // Flatten distant waves, which are smaller than a pixel and would flicker.
    waves.xy *= 1.0 / (1.0 + distance * 0.015);

    Surface s = NewSurface(vec3(0.0), 1.0, MappedNormal(p, normalize(waves)));
    s.smoothness = 1.0 - g_WaterParams2.w;
    vec3 toCamera = offset / distance;
    vec3 sun = MainLight(s, p.position);
    float slant = 1.0 - clamp(dot(s.normal, toCamera), 0.0, 1.0);
    // From below, the sky is visible in a round window. Outside of it the surface reflects the water.
    float reflectivity = isAbove ? mix(pow(slant, 5.0), 1.0, g_WaterParams1.w) : smoothstep(0.28, 0.4, slant);
    vec3 light = AmbientLight(vec3(0.0, 1.0, 0.0)) + sun * max(_MainLightPosition.y, 0.0);

    // The end of each wave runs up the shore and back. High waves run farther.
    float foamDepth = 0.88 * g_WaveParams1.y * g_WaveParams2.x
        * (1.0 + 0.7 * sin(g_SceneTime.z * 9.0 + dot(p.position.xz, vec2(0.35, 0.23)) + largeWaves.x * 20.0));
    float foam = smoothstep(foamDepth, foamDepth * 0.3, depth) * smoothstep(0.0, 0.01, depth);
    foam = foam * clamp(g_WaveParams2.y + smallWaves.x * 12.0, 0.0, 1.0) + Breakers(depth, p.position, largeWaves.x * 3.0);
    foam = isAbove ? clamp(pow(clamp(foam, 0.0, 1.0), 2.0 * g_WaveParams2.z), 0.0, 1.0) : 0.0;

    vec3 water = mix(g_WaterColorShore.rgb * 0.12, g_WaterColorDepth.rgb, clamp(depth / g_WaterParams1.x, 0.0, 1.0));
    vec3 body = water * light * (1.0 - transmittance) * (0.5 * g_WaterParams1.y);
    vec3 toSun = g_WaterParams2.xyz * inversesqrt(max(dot(g_WaterParams2.xyz, g_WaterParams2.xyz), 1e-6));
    vec3 specular = isAbove
        ? EnvironmentReflection(s, p.position, toCamera) * reflectivity + ReflectedLight(s, toCamera, toSun, sun)
        : g_WaterColorDepth.rgb * light * reflectivity;
    vec3 background = transmittance * ((1.0 - reflectivity) * (1.0 - foam));
    vec3 surfaceColor = mix(body * (1.0 - reflectivity) + specular, light * 0.7, foam);
    color = vec4(ApplyAir(surfaceColor, 1.0 - background, p.position), 1.0);
    backgroundFraction = vec4(background, 1.0);
}
