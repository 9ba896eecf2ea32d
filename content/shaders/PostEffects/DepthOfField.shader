// Blurs what is out of focus. How blurred a place is runs from -1, near the eye, over 0, in focus, to 1, far away.
#include "Camera.glsl"
uniform vec4 _CoCParams; // distance in focus, blur at infinity, largest radius, height / width
uniform vec4 _SourceSize;
uniform vec4 _BokehConstants; // two pixels of the height, four

@pass Confusion
@depth off
@include "FullScreen.glsl"
uniform sampler2D _CameraDepthTexture;
out vec4 color;

void main()
{
    float distance = DistanceOf(texelFetch(_CameraDepthTexture, ivec2(gl_FragCoord.xy), 0).r);
    float blur = (1.0 - _CoCParams.x / distance) * _CoCParams.y;
    color = vec4(clamp(blur, -1.0, 1.0) * 0.5 + 0.5, 0.0, 0.0, 1.0);
}

@pass Half
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex, _FullCoCTexture;
out vec4 color; // a: the blur, as a radius

void main()
{
    ivec2 first = ivec2(gl_FragCoord.xy) * 2;
    ivec2 last = textureSize(_SourceTex, 0) - 1;
    float least = 0.0, most = 0.0;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 4; i++)
    {
        ivec2 texel = min(first + ivec2(i & 1, i >> 1), last);
        float one = (texelFetch(_FullCoCTexture, texel, 0).r * 2.0 - 1.0) * _CoCParams.z;
        // What is in focus stays out of the blur beside it. A glint is to become a disc, not a sun.
        float share = smoothstep(0.0, _BokehConstants.y, abs(one)) + 1e-4;
        sum += vec4(min(texelFetch(_SourceTex, texel, 0).rgb, 50.0), 1.0) * share;
        least = min(least, one);
        most = max(most, one);
    }
    float blur = -least > most ? least : most;
    color = vec4(sum.rgb / sum.a, blur);
}

@pass Bokeh
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _BokehKernel[42]; // xy, distance, x as a part of the width
out vec4 color;

// What lies behind reaches here as far as this place is blurred, what lies in front as far as its own blur goes.
void main()
{
    ivec2 last = textureSize(_SourceTex, 0) - 1;
    vec2 size = vec2(last + 1);
    vec4 middle = texelFetch(_SourceTex, ivec2(gl_FragCoord.xy), 0);
    // A place in focus shows none of this, but the blur beside it is enlarged with it, and has to go on there.
    float reach = abs(middle.a) < _BokehConstants.x ? _BokehConstants.y : middle.a;
    vec4 far = vec4(0.0), near = vec4(0.0);
    for (int i = -1; i < 42; i++)
    {
        vec4 offset = i < 0 ? vec4(0.0) : _BokehKernel[i];
        // Between two texels there would be a blur that neither of them has.
        vec4 other = texelFetch(_SourceTex, clamp(ivec2((uv + offset.wy) * size), ivec2(0), last), 0);
        float behind = max(min(reach, other.a), 0.0);
        // What is in focus hardly counts.
        float farShare = clamp((behind - offset.z + _BokehConstants.y) / _BokehConstants.y, 0.0, 1.0) * (behind + 1e-5);
        float nearShare = clamp((-other.a - offset.z + _BokehConstants.y) / _BokehConstants.y, 0.0, 1.0) * step(_BokehConstants.x, -other.a);
        far += vec4(other.rgb, 1.0) * farShare;
        near += vec4(other.rgb, 1.0) * nearShare;
    }
    far.rgb /= far.a;
    near.rgb /= near.a + float(near.a == 0.0);
    float share = clamp(near.a * 3.1415927 / 43.0, 0.0, 1.0);
    color = vec4(mix(far.rgb, near.rgb, share), share);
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
    float share = far + blurred.a - far * blurred.a;
    vec4 sharp = texture(_SourceTex, uv);
    color = vec4(mix(sharp.rgb, blurred.rgb, share), sharp.a);
}
