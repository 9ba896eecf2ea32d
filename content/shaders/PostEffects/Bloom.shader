// Bloom with a Gaussian blur, first horizontal and then vertical.
@switches _BLOOM_HQ _USE_RGBM
@include "BrightParts.glsl"

@pass Horizontal
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
out vec4 color;

// The source is twice as large, so each sample covers two of its columns.
void main()
{
    const float weights[5] = float[](0.22702703, 0.19459459, 0.12162162, 0.05405405, 0.01621622);
    float step = 2.0 / float(textureSize(_SourceTex, 0).x);
    vec3 sum = texture(_SourceTex, uv).rgb * weights[0];
    for (int i = 1; i < 5; i++)
        sum += (texture(_SourceTex, uv - vec2(step * i, 0.0)).rgb + texture(_SourceTex, uv + vec2(step * i, 0.0)).rgb)
            * weights[i];
    color = vec4(sum, 1.0);
}

@pass Vertical
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
out vec4 color;

// The same nine weights with five samples, which are placed between texels.
void main()
{
    float step = 1.0 / float(textureSize(_SourceTex, 0).y);
    vec2 near = vec2(0.0, 1.38461538 * step), far = vec2(0.0, 3.23076923 * step);
    vec3 sum = texture(_SourceTex, uv).rgb * 0.22702703;
    sum += (texture(_SourceTex, uv - near).rgb + texture(_SourceTex, uv + near).rgb) * 0.31621622;
    sum += (texture(_SourceTex, uv - far).rgb + texture(_SourceTex, uv + far).rgb) * 0.07027027;
    color = vec4(sum, 1.0);
}

@pass Upsample
@depth off
@include "FullScreen.glsl"
#include "Upsampling.glsl"
uniform sampler2D _SourceTex, _SourceTexLowMip;
uniform vec4 _Params;
out vec4 color;

void main()
{
    vec3 low = _BLOOM_HQ ? SampleSmooth(_SourceTexLowMip, uv) : texture(_SourceTexLowMip, uv).rgb;
    color = vec4(mix(texture(_SourceTex, uv).rgb, low, _Params.x), 1.0);
}
