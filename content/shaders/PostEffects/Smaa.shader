// Morphological antialiasing: finds edges, determines their length and shape, and blends the colors next to them.
@property float _StencilRef = 64
@property float _StencilMask = 64
@keywords _SMAA_PRESET_LOW _SMAA_PRESET_MEDIUM _SMAA_PRESET_HIGH
#include "Camera.glsl"
uniform vec4 _Metrics; // 1 / width, 1 / height, width, height
uniform sampler2D _ColorTexture;

#if defined(_SMAA_PRESET_HIGH)
const float Threshold = 0.05;
const int SearchSteps = 16;
#elif defined(_SMAA_PRESET_MEDIUM)
const float Threshold = 0.1;
const int SearchSteps = 8;
#else
const float Threshold = 0.15;
const int SearchSteps = 4;
#endif

@pass Edges
@depth off
@stencil ref=_StencilRef write=_StencilMask compare=Always pass=Replace
@include "FullScreen.glsl"
out vec4 color; // r: edge to the left, g: edge below

// Returns the perceived brightness, at most that of white.
float PerceivedBrightness(vec2 uv) { return sqrt(dot(min(texture(_ColorTexture, uv).rgb, 1.0), vec3(0.2126, 0.7152, 0.0722))); }

void main()
{
    vec2 texel = _Metrics.xy;
    float center = PerceivedBrightness(uv);
    vec2 near = abs(center - vec2(PerceivedBrightness(uv - vec2(texel.x, 0.0)), PerceivedBrightness(uv - vec2(0.0, texel.y))));
    vec2 edges = step(Threshold, near);
    if (edges.x + edges.y == 0.0)
        discard;
    // Ignore edges next to much stronger edges.
    vec2 far = abs(center - vec2(PerceivedBrightness(uv + vec2(texel.x, 0.0)), PerceivedBrightness(uv + vec2(0.0, texel.y))));
    vec2 second = abs(vec2(PerceivedBrightness(uv - vec2(texel.x, 0.0)), PerceivedBrightness(uv - vec2(0.0, texel.y)))
        - vec2(PerceivedBrightness(uv - vec2(2.0 * texel.x, 0.0)), PerceivedBrightness(uv - vec2(0.0, 2.0 * texel.y))));
    vec2 strongest = max(max(near, far), second);
    color = vec4(edges * step(max(strongest.x, strongest.y), 2.0 * near), 0.0, 0.0);
}

@pass Weights
@depth off
@stencil ref=_StencilRef read=_StencilMask write=0 compare=Equal
@include "FullScreen.glsl"
uniform sampler2D _AreaTexture, _SearchTexture;
out vec4 color;

// Samples are placed between texels and contain four edges. The search texture returns how many of the last two texels still
// belong to the edge.
float SearchLength(vec2 edges, float side)
{
    vec2 scale = vec2(33.0, -33.0) + vec2(-1.0, 1.0);
    vec2 bias = vec2(66.0 * side, 33.0) + vec2(0.5, -0.5);
    return texture(_SearchTexture, (scale * edges + bias) / vec2(64.0, 16.0)).r;
}

// Returns the end of an edge. axis: 0 for horizontal edges, 1 for vertical edges.
float Search(vec2 position, int axis, float direction)
{
    vec2 step = axis == 0 ? vec2(2.0 * direction * _Metrics.x, 0.0) : vec2(0.0, 2.0 * direction * _Metrics.y);
    vec2 edges = vec2(0.0, 1.0);
    for (int i = 0; i < SearchSteps && edges.y > 0.8281 && edges.x == 0.0; i++)
    {
        edges = textureLod(_ColorTexture, position, 0.0).rg;
        edges = axis == 0 ? edges : edges.gr;
        position += step;
    }
    float back = 3.25 - 255.0 / 127.0 * SearchLength(edges, direction < 0.0 ? 0.0 : 0.5);
    return (axis == 0 ? position.x : position.y) - direction * back * (axis == 0 ? _Metrics.x : _Metrics.y);
}

vec2 Area(vec2 distances, float first, float second)
{
    vec2 position = 16.0 * round(4.0 * vec2(first, second)) + sqrt(distances);
    return textureLod(_AreaTexture, (position + 0.5) / 80.0, 0.0).rg;
}

void main()
{
    vec2 texel = _Metrics.xy;
    vec2 edges = texture(_ColorTexture, uv).rg;
    color = vec4(0.0);
    if (edges.g > 0.0)
    {
        float left = Search(uv + texel * vec2(-0.25, -0.125), 0, -1.0);
        float right = Search(uv + texel * vec2(1.25, -0.125), 0, 1.0);
        float y = uv.y - 0.25 * texel.y;
        vec2 distances = abs(round((vec2(left, right) - uv.x) * _Metrics.z));
        float first = textureLod(_ColorTexture, vec2(left, y), 0.0).r;
        float second = textureLod(_ColorTexture, vec2(right + texel.x, y), 0.0).r;
        color.rg = Area(distances, first, second);
    }
    if (edges.r > 0.0)
    {
        float low = Search(uv + texel * vec2(-0.125, -0.25), 1, -1.0);
        float high = Search(uv + texel * vec2(-0.125, 1.25), 1, 1.0);
        float x = uv.x - 0.25 * texel.x;
        vec2 distances = abs(round((vec2(low, high) - uv.y) * _Metrics.w));
        float first = textureLod(_ColorTexture, vec2(x, low), 0.0).g;
        float second = textureLod(_ColorTexture, vec2(x, high + texel.y), 0.0).g;
        color.ba = Area(distances, first, second);
    }
}

@pass Mix
@depth off
@include "FullScreen.glsl"
uniform sampler2D _BlendTexture;
out vec4 color;

void main()
{
    vec2 texel = _Metrics.xy;
    vec4 center = texture(_BlendTexture, uv);
    // Right, above, left, below.
    vec4 weights = vec4(texture(_BlendTexture, uv + vec2(texel.x, 0.0)).a, texture(_BlendTexture, uv + vec2(0.0, texel.y)).g,
        center.b, center.r);
    if (dot(weights, vec4(1.0)) < 1e-5)
    {
        color = textureLod(_ColorTexture, uv, 0.0);
        return;
    }
    bool isHorizontal = max(weights.x, weights.z) > max(weights.y, weights.w);
    vec2 pair = isHorizontal ? weights.xz : weights.yw;
    vec2 offset = isHorizontal ? vec2(texel.x, 0.0) : vec2(0.0, texel.y);
    vec2 blend = pair / dot(pair, vec2(1.0));
    color = blend.x * textureLod(_ColorTexture, uv + offset * pair.x, 0.0)
        + blend.y * textureLod(_ColorTexture, uv - offset * pair.y, 0.0);
}
