// Brings the picture of the scene into the range of the display, after the air between has taken its share.
@property float _Exposure = 1
@property float _HazeDensity = 0.0016
#include "Camera.glsl"
@include "DisplayColor.glsl"

@pass Finish
@cull off
@depth off

@vertex
#include "Vertex.glsl"
#include "Environment.glsl"
out vec2 uv;
out vec4 nearest; // the point at depth 0, before its division by w
flat out vec3 airLeft;
flat out vec3 airAhead;
flat out vec3 airRight;

// The colour of the air in a column of the picture: that of the sky low along the horizon.
vec3 AirAt(float column)
{
    vec4 farthest = nbrp_MatrixInvVP * vec4(column, 0.0, 1.0, 1.0);
    vec3 way = farthest.xyz / farthest.w - _WorldSpaceCameraPos.xyz;
    return Reflection(normalize(vec3(way.x, 0.1 * length(way), way.z)), 0.6);
}

void main()
{
    vec4 corner = _ViewProjectionMatrix * vec4(inPosition, 1.0);
    uv = corner.xy * 0.5 + 0.5;
    nearest = nbrp_MatrixInvVP * vec4(corner.xy, -1.0, 1.0);
    airLeft = AirAt(-1.0);
    airAhead = AirAt(0.0);
    airRight = AirAt(1.0);
    gl_Position = vec4(corner.xy, 0.0, 1.0);
}

@fragment
in vec2 uv;
in vec4 nearest;
flat in vec3 airLeft;
flat in vec3 airAhead;
flat in vec3 airRight;
uniform sampler2D _SourceTex;
uniform sampler2D _CameraDepthTexture;
out vec4 color;

// A glint can be brighter than the texture's numbers reach, which makes it infinite there.
const float Brightest = 1000.0;

// Light whose brightness, for which green stands, goes from 0 to 1: a bright texel does not outshine its neighbours in a mean.
vec3 Seen(vec2 at)
{
    vec3 light = min(texture(_SourceTex, at).rgb, Brightest);
    return light / (1.0 + light.g);
}

// The picture with smooth edges: where neighbours differ, a mean along the edge between them.
vec3 Smoothed()
{
    vec2 texel = 1.0 / vec2(textureSize(_SourceTex, 0));
    vec4 above = textureGather(_SourceTex, uv + 0.5 * texel, 1); // above, above right, right, the middle
    vec4 below = textureGather(_SourceTex, uv - 0.5 * texel, 1); // left, the middle, below, below left
    above = min(above, Brightest);
    below = min(below, Brightest);
    above /= 1.0 + above;
    below /= 1.0 + below;
    vec2 along = vec2(above.x - below.z + 0.5 * (above.y - below.w), below.x - above.z + 0.5 * (below.w - above.y));
    along = clamp(along / (min(abs(along.x), abs(along.y)) + 0.02), -6.0, 6.0) * texel;
    vec3 near = 0.5 * (Seen(uv - along / 6.0) + Seen(uv + along / 6.0));
    vec3 far = 0.5 * near + 0.25 * (Seen(uv - along * 0.5) + Seen(uv + along * 0.5));
    // What lies around the middle.
    vec3 low = min(above.xyz, below.xzw);
    vec3 high = max(above.xyz, below.xzw);
    float least = min(min(low.x, low.y), low.z);
    float most = max(max(high.x, high.y), high.z);
    vec3 seen = far.g < min(least, above.w) || far.g > max(most, above.w) ? near : far;
    // A single texel that stands out would flicker when the camera moves: leaves and branches far away.
    seen *= clamp(seen.g, least, most) / max(seen.g, 0.0001);
    return seen / (1.0 - seen.g);
}

vec3 ThroughAir(vec3 light)
{
    float depth = texture(_CameraDepthTexture, uv).r;
    vec4 point = nearest + nbrp_MatrixInvVP[2] * (2.0 * depth);
    float far = distance(point.xyz / point.w, _WorldSpaceCameraPos.xyz);
    // A curve through the three columns: the air changes little from one to the next.
    float side = uv.x * 2.0 - 1.0;
    vec3 air = airAhead + (airRight - airLeft) * (0.5 * side) + (0.5 * (airLeft + airRight) - airAhead) * (side * side);
    return mix(air, light, depth == 1.0 ? 1.0 : exp2(far * (_HazeDensity * -1.4427)));
}

// A curve like film's: soft at both ends.
vec3 Film(vec3 x) { return clamp((x * (2.51 * x + 0.03)) / (x * (2.43 * x + 0.59) + 0.14), 0.0, 1.0); }

void main() { color = vec4(ForDisplay(Film(ThroughAir(Smoothed()) * _Exposure)), 1.0); }
