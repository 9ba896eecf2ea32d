// Depth of field. The blur of a pixel ranges from -1 near the camera through 0 in focus to 1 far away.
#include "Camera.glsl"
uniform vec4 _CoCParams; // focus distance, blur at infinity, maximum radius, height / width
uniform vec4 _SourceSize;
uniform vec4 _BokehConstants; // the height of two pixels, and of four

@pass Confusion
@depth off
@include "FullScreen.glsl"
uniform sampler2D _CameraDepthTexture;
out vec4 color;

void main()
{
    float distance = ViewDistance(texelFetch(_CameraDepthTexture, ivec2(gl_FragCoord.xy), 0).r);
    float blur = (1.0 - _CoCParams.x / distance) * _CoCParams.y;
    color = vec4(clamp(blur, -1.0, 1.0) * 0.5 + 0.5, 0.0, 0.0, 1.0);
}

@pass Half
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex, _FullCoCTexture;
out vec4 color; // a: the blur as a radius

void main()
{
    ivec2 first = ivec2(gl_FragCoord.xy) * 2;
    ivec2 last = textureSize(_SourceTex, 0) - 1;
    float minBlur = 0.0, maxBlur = 0.0;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 4; i++)
    {
        ivec2 texel = min(first + ivec2(i & 1, i >> 1), last);
        float texelBlur = (texelFetch(_FullCoCTexture, texel, 0).r * 2.0 - 1.0) * _CoCParams.z;
        // Pixels in focus must not bleed into the blur. Bright pixels are limited, because they would create huge bright discs.
        float weight = smoothstep(0.0, _BokehConstants.y, abs(texelBlur)) + 1e-4;
        sum += vec4(min(texelFetch(_SourceTex, texel, 0).rgb, 50.0), 1.0) * weight;
        minBlur = min(minBlur, texelBlur);
        maxBlur = max(maxBlur, texelBlur);
    }
    float blur = -minBlur > maxBlur ? minBlur : maxBlur;
    color = vec4(sum.rgb / sum.a, blur);
}

@pass Bokeh
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _BokehKernel[42]; // xy: offset, z: distance, w: x as a fraction of the width
out vec4 color;

// Blurred background spreads as far as this pixel is blurred, blurred foreground as far as its own blur.
void main()
{
    ivec2 last = textureSize(_SourceTex, 0) - 1;
    vec2 size = vec2(last + 1);
    vec4 center = texelFetch(_SourceTex, ivec2(gl_FragCoord.xy), 0);
    // Pixels in focus use a small radius. They do not show the result directly, but it is interpolated into the blurred pixels
    // next to them.
    float radius = abs(center.a) < _BokehConstants.x ? _BokehConstants.y : center.a;
    vec4 far = vec4(0.0), near = vec4(0.0);
    for (int i = -1; i < 42; i++)
    {
        vec4 offset = i < 0 ? vec4(0.0) : _BokehKernel[i];
        // Do not interpolate between texels, because their average blur would be wrong for both.
        vec4 texel = texelFetch(_SourceTex, clamp(ivec2((uv + offset.wy) * size), ivec2(0), last), 0);
        float backgroundBlur = max(min(radius, texel.a), 0.0);
        // Reduce the weight of pixels in focus.
        float farWeight = clamp((backgroundBlur - offset.z + _BokehConstants.y) / _BokehConstants.y, 0.0, 1.0)
            * (backgroundBlur + 1e-5);
        float nearWeight = clamp((-texel.a - offset.z + _BokehConstants.y) / _BokehConstants.y, 0.0, 1.0)
            * step(_BokehConstants.x, -texel.a);
        far += vec4(texel.rgb, 1.0) * farWeight;
        near += vec4(texel.rgb, 1.0) * nearWeight;
    }
    far.rgb /= far.a;
    near.rgb /= near.a + float(near.a == 0.0);
    float opacity = clamp(near.a * 3.1415927 / 43.0, 0.0, 1.0);
    color = vec4(mix(far.rgb, near.rgb, opacity), opacity);
}

@pass Fill
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
out vec4 color;

void main()
{
    vec2 step = _SourceSize.zw;
    color = 0.25 * (texture(_SourceTex, uv - step) + texture(_SourceTex, uv + step)
        + texture(_SourceTex, uv + vec2(step.x, -step.y)) + texture(_SourceTex, uv + vec2(-step.x, step.y)));
}

@pass Composite
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex, _DofTexture, _FullCoCTexture;
out vec4 color;

void main()
{
    vec4 blurred = texture(_DofTexture, uv);
    float blur = (texture(_FullCoCTexture, uv).r * 2.0 - 1.0) * _CoCParams.z;
    float far = smoothstep(_BokehConstants.x, _BokehConstants.y, blur);
    float opacity = far + blurred.a - far * blurred.a;
    vec4 sharp = texture(_SourceTex, uv);
    color = vec4(mix(sharp.rgb, blurred.rgb, opacity), sharp.a);
}
