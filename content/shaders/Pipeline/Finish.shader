// Brings the picture of the scene into the range of the display, after the air between has taken its share.
@property float _Exposure = 1
@property float _HazeDensity = 0.0016
#include "Camera.glsl"
#include "Environment.glsl"
@include "DisplayColor.glsl"

@pass Finish
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
uniform sampler2D _CameraDepthTexture;
out vec4 color;

vec3 ThroughAir(vec3 light)
{
    float depth = texture(_CameraDepthTexture, uv).r;
    if (depth == 1.0)
        return light;
    vec4 point = nbrp_MatrixInvVP * vec4(vec3(uv, depth) * 2.0 - 1.0, 1.0);
    vec3 way = point.xyz / point.w - _WorldSpaceCameraPos.xyz;
    float far = length(way);
    way /= far;
    // Air is thinner above: look low along the horizon for its colour.
    vec3 air = Reflection(normalize(vec3(way.x, max(way.y, 0.0) * 0.3 + 0.06, way.z)), 0.6);
    return mix(light, air, 1.0 - exp(-far * _HazeDensity));
}

// A curve like film's: soft at both ends.
vec3 Film(vec3 x) { return clamp((x * (2.51 * x + 0.03)) / (x * (2.43 * x + 0.59) + 0.14), 0.0, 1.0); }

void main() { color = vec4(ForDisplay(Film(ThroughAir(texture(_SourceTex, uv).rgb) * _Exposure)), 1.0); }
