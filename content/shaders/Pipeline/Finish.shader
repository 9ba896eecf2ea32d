// Gives the finished picture of the scene its look: smooth edges, exposure and a tone curve.
@switches _SMOOTH_EDGES _TONEMAP_ACES _TONEMAP_NEUTRAL _TONEMAP_PREACES
#include "Camera.glsl"
@include "DisplayColor.glsl"

@pass Finish
@depth off
@include "FullScreen.glsl"
#include "ToneCurves.glsl"
uniform sampler2D _SourceTex;
uniform float _Exposure;
out vec4 color;

// A glint can be brighter than the texture's numbers reach, which makes it infinite there.
const float Brightest = 1000.0;

// What Seen makes of the brightest light of a display.
const float White = 0.5;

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
    // A single texel that is brighter than the display, such as a glint, would flicker when the camera moves.
    float allowed = max(most, White);
    seen *= mix(1.0, (min(seen.g, allowed) + 0.05) / (seen.g + 0.05), 0.8);
    return seen / (1.0 - seen.g);
}

vec3 Toned(vec3 light)
{
    if (_TONEMAP_ACES)
        return ToneACES(light);
    if (_TONEMAP_NEUTRAL)
        return ToneNeutral(light);
    return _TONEMAP_PREACES ? TonePreACES(light) : light;
}

void main()
{
    vec3 light = _SMOOTH_EDGES ? Smoothed() : texture(_SourceTex, uv).rgb;
    color = vec4(ForDisplay(Toned(light * _Exposure)), 1.0);
}
