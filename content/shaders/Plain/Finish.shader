// Brings the plain pipeline's picture into the range of the screen, after the air between has taken its share.
@property texture2D _MainTex = black
@property texture2D _CameraDepthTexture = white
@property float _Exposure = 1
@property float _HazeDensity = 0.0016
#include "Camera.glsl"
#include "Lights.glsl"
#include "Environment.glsl"

@pass Finish
@cull off
@depth off

@vertex
#include "Vertex.glsl"
#include "Object.glsl"
out vec2 uv;

void main()
{
    uv = inUV0.xy;
    gl_Position = vec4(inUV0.xy * 2.0 - 1.0, 0.0, 1.0);
}

@fragment
in vec2 uv;
out vec4 color;

vec3 ThroughAir(vec3 light)
{
    float depth = texture(_CameraDepthTexture, uv).r;
    if (depth == 1.0)
        return light;
    vec4 point = _InverseViewProjectionMatrix * vec4(vec3(uv, depth) * 2.0 - 1.0, 1.0);
    vec3 way = point.xyz / point.w - _WorldSpaceCameraPos.xyz;
    float far = length(way);
    way /= far;
    // Air is thinner above: look low along the horizon for its colour.
    vec3 air = Reflection(normalize(vec3(way.x, max(way.y, 0.0) * 0.3 + 0.06, way.z)), 0.6);
    return mix(light, air, 1.0 - exp(-far * _HazeDensity));
}

// A curve like film's: soft at both ends.
vec3 Film(vec3 x) { return clamp((x * (2.51 * x + 0.03)) / (x * (2.43 * x + 0.59) + 0.14), 0.0, 1.0); }

void main() { color = vec4(Film(ThroughAir(texture(_MainTex, uv).rgb) * _Exposure), 1.0); }
