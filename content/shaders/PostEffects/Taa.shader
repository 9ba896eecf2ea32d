// Mixes the picture with the mean of earlier ones.
@switches _TAA_HISTORY _MOTION_VECTORS
#include "Camera.glsl"

@pass Resolve
@depth off
@include "FullScreen.glsl"
#include "Reprojection.glsl"
#include "SharpSampling.glsl"
uniform sampler2D _SourceTex, TAAHistory, _CameraDepthTexture, _MotionVectorTexture;
uniform vec4 _TAAColumns, _TAARows; // how much neighbours count, by the place that this frame sees of each pixel
out vec4 color; // a: how much the light of the pixel goes up and down from frame to frame; its sign is the latest direction

const float NewShare = 0.1;

// Brightness, and how red and how green it is, of light from 0 to 1, so that a glint does not outshine everything else in a mean. As red,
// green and blue, the trail of a red thing would pass for usual wherever dark meets bright.
vec3 ToSeen(vec3 light)
{
    light *= 0.25 / (1.0 + max(light.r, max(light.g, light.b)));
    float green = light.g * 2.0, others = light.r + light.b;
    return vec3(green + others, (light.r - light.b) * 2.0, green - others);
}

vec3 ToLight(vec3 seen)
{
    vec3 light = max(seen.x + vec3(seen.y - seen.z, seen.z, -seen.y - seen.z), 0.0);
    return light / max(1.0 - max(light.r, max(light.g, light.b)), 1e-3);
}

// moves: across the picture, or of its own accord.
vec2 Motion(ivec2 place, ivec2 last, out bool moves)
{
    // Edges go with what is in front, smooth as they have become.
    vec2 size = vec2(last + 1);
    vec4 before = textureGather(_CameraDepthTexture, vec2(place) / size);
    vec4 after = textureGather(_CameraDepthTexture, vec2(place + 1) / size);
    float depth = min(min(min(after.x, after.y), min(after.z, after.w)), min(min(before.x, before.z), before.w));
    ivec2 towards = depth == after.w ? ivec2(0) : depth == after.x ? ivec2(0, 1) : depth == after.y ? ivec2(1) : depth == after.z ? ivec2(1, 0)
        : depth == before.x ? ivec2(-1, 0) : depth == before.z ? ivec2(0, -1) : ivec2(-1);
    ivec2 nearest = clamp(place + towards, ivec2(0), last);
    vec2 still = CameraMotion((vec2(nearest) + 0.5) * _ScreenSize.zw, depth);
    vec2 motion = _MOTION_VECTORS ? texelFetch(_MotionVectorTexture, nearest, 0).rg : still;
    moves = dot(abs(motion - still), _ScreenSize.xy) > 0.2 || dot(abs(motion), _ScreenSize.xy) > 0.5;
    return motion;
}

void main()
{
    ivec2 place = ivec2(gl_FragCoord.xy);
    ivec2 last = textureSize(_SourceTex, 0) - 1;
    vec3 now = vec3(0.0), sum = vec3(0.0), squares = vec3(0.0);
    for (int y = 0; y < 3; y++)
        for (int x = 0; x < 3; x++)
        {
            ivec2 at = clamp(place + ivec2(x, y) - 1, ivec2(0), last);
            vec3 seen = ToSeen(min(texelFetch(_SourceTex, at, 0).rgb, 60000.0));
            now += seen * (_TAAColumns[x] * _TAARows[y]);
            sum += seen;
            squares += seen * seen;
        }
    bool moves;
    vec2 before = uv - Motion(place, last, moves);
    if (!_TAA_HISTORY || any(lessThan(before, vec2(0.0))) || any(greaterThan(before, vec2(1.0))))
    {
        color = vec4(ToLight(now), 0.0);
        return;
    }
    vec4 history = Sharp(TAAHistory, before);
    vec3 past = ToSeen(max(history.rgb, 0.0));

    // What is thinner than a pixel is seen in some frames only. There the past may differ from what is around now, but by no more
    // than the light swings: another thing was there, and leaves no trail.
    float change = now.x - past.x;
    float swing = moves ? 0.0 : abs(history.a);
    float usual = swing * clamp(3.0 - abs(change) / max(swing, 1e-4), 0.0, 1.0);
    bool turns = change * history.a < 0.0;
    vec3 mean = sum / 9.0;
    // Hues that were kept as near as the brightness would flicker.
    vec3 allowed = sqrt(max(squares / 9.0 - mean * mean, 0.0)) * vec3(1.25, 2.0, 2.0) + usual;
    vec3 kept = clamp(past, mean - allowed, mean + allowed);
    // It takes several swings to be believed: a thing that has just left its place is none.
    swing = turns ? min(mix(swing, abs(change), 0.5), swing * 1.7 + 0.004) : swing * 0.87;
    // Where the light swings it takes more frames to find the mean.
    float share = NewShare / (1.0 + 10.0 * usual);
    color = vec4(ToLight(mix(kept, now, share)), (change < 0.0 ? -1.0 : 1.0) * max(moves ? 0.0 : swing, 1e-4));
}

@pass Alpha
@depth off
@colormask A
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
out vec4 color;
void main() { color = texelFetch(_SourceTex, ivec2(gl_FragCoord.xy), 0); }
