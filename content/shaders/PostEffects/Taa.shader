// Temporal antialiasing: blends the image with the average of earlier frames.
@switches _TAA_HISTORY _MOTION_VECTORS
#include "Camera.glsl"

@pass Resolve
@depth off
@include "FullScreen.glsl"
#include "Reprojection.glsl"
#include "Time.glsl"
#include "SharpSampling.glsl"
uniform sampler2D _SourceTex, TAAHistory, _CameraDepthTexture, _MotionVectorTexture;
uniform vec4 _TAAColumns, _TAARows; // the weights of the neighboring pixels, depending on the jitter of the frame
out vec4 color; // a: the amplitude of brightness changes between frames; the sign is the direction of the last change

const float CurrentWeight = 0.1;
const float LongFrame = 0.025; // seconds

// Converts light to brightness and two color differences from 0 to 1, which limits the weight of bright pixels. With red, green
// and blue, the trail of a moving red object would be accepted at edges between dark and bright.
vec3 EncodeColor(vec3 light)
{
    light *= 0.25 / (1.0 + max(light.r, max(light.g, light.b)));
    float green = light.g * 2.0, others = light.r + light.b;
    return vec3(green + others, (light.r - light.b) * 2.0, green - others);
}

vec3 DecodeColor(vec3 encoded)
{
    vec3 light = max(encoded.x + vec3(encoded.y - encoded.z, encoded.z, -encoded.y - encoded.z), 0.0);
    return light / max(1.0 - max(light.r, max(light.g, light.b)), 1e-3);
}

// Returns the motion of a pixel in fractions of the screen. isMoving: whether the object moves by itself or across the screen.
vec2 Motion(ivec2 texel, ivec2 last, out bool isMoving)
{
    // Use the motion of the nearest neighbor, because antialiased edges belong to the object in front.
    vec2 size = vec2(last + 1);
    vec4 before = textureGather(_CameraDepthTexture, vec2(texel) / size);
    vec4 after = textureGather(_CameraDepthTexture, vec2(texel + 1) / size);
    float depth = min(min(min(after.x, after.y), min(after.z, after.w)), min(min(before.x, before.z), before.w));
    ivec2 nearestOffset = depth == after.w ? ivec2(0)
        : depth == after.x ? ivec2(0, 1) : depth == after.y ? ivec2(1) : depth == after.z ? ivec2(1, 0)
        : depth == before.x ? ivec2(-1, 0) : depth == before.z ? ivec2(0, -1) : ivec2(-1);
    ivec2 nearest = clamp(texel + nearestOffset, ivec2(0), last);
    vec2 cameraMotion = CameraMotion((vec2(nearest) + 0.5) * _ScreenSize.zw, depth);
    vec2 motion = _MOTION_VECTORS ? texelFetch(_MotionVectorTexture, nearest, 0).rg : cameraMotion;
    isMoving = dot(abs(motion - cameraMotion), _ScreenSize.xy) > 0.2 || dot(abs(motion), _ScreenSize.xy) > 0.5;
    return motion;
}

void main()
{
    ivec2 texel = ivec2(gl_FragCoord.xy);
    ivec2 last = textureSize(_SourceTex, 0) - 1;
    vec3 current = vec3(0.0), sum = vec3(0.0), squares = vec3(0.0);
    for (int y = 0; y < 3; y++)
        for (int x = 0; x < 3; x++)
        {
            ivec2 neighbor = clamp(texel + ivec2(x, y) - 1, ivec2(0), last);
            vec3 encoded = EncodeColor(min(texelFetch(_SourceTex, neighbor, 0).rgb, 60000.0));
            current += encoded * (_TAAColumns[x] * _TAARows[y]);
            sum += encoded;
            squares += encoded * encoded;
        }
    bool isMoving;
    vec2 previousUV = uv - Motion(texel, last, isMoving);
    if (!_TAA_HISTORY || any(lessThan(previousUV, vec2(0.0))) || any(greaterThan(previousUV, vec2(1.0))))
    {
        color = vec4(DecodeColor(current), 0.0);
        return;
    }
    vec4 history = SampleBicubic(TAAHistory, previousUV);
    vec3 previous = EncodeColor(max(history.rgb, 0.0));

    // Details thinner than a pixel are only visible in some frames. There the history may differ from the current neighborhood,
    // but not by more than the usual change. A larger difference belongs to an object that has moved away and would leave a
    // trail.
    float change = current.x - previous.x;
    float amplitude = isMoving ? 0.0 : abs(history.a);
    float typicalChange = amplitude * clamp(3.0 - abs(change) / max(amplitude, 1e-4), 0.0, 1.0);
    vec3 mean = sum / 9.0;
    // Allow larger differences for colors than for brightness, because colors would flicker otherwise.
    vec3 deviation = sqrt(max(squares / 9.0 - mean * mean, 0.0));
    vec3 allowed = deviation * vec3(1.25, 2.0, 2.0) + typicalChange;
    vec3 clamped = clamp(previous, mean - allowed, mean + allowed);
    // In long frames, leaves in the wind move so far that they cover and uncover a pixel as often as a thin detail flickers. But
    // they also cover its neighbors, while a thin detail differs from them.
    bool isFlickering = change * history.a < 0.0 && (_DeltaTime.x < LongFrame || abs(change) < 3.0 * deviation.x);
    // The amplitude grows slowly over several changes, so a single change by a moving object has little effect.
    amplitude = isFlickering ? min(mix(amplitude, abs(change), 0.5), amplitude * 1.7 + 0.004) : amplitude * 0.87;
    // Flickering pixels need more frames for their average.
    float weight = CurrentWeight / (1.0 + 10.0 * typicalChange);
    color = vec4(DecodeColor(mix(clamped, current, weight)),
        (change < 0.0 ? -1.0 : 1.0) * max(isMoving ? 0.0 : amplitude, 1e-4));
}

@pass Alpha
@depth off
@colormask A
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
out vec4 color;
void main() { color = texelFetch(_SourceTex, ivec2(gl_FragCoord.xy), 0); }
