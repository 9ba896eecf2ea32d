// The first pass of bloom effects. It extracts the pixels above a brightness threshold at half the resolution.
#include "Camera.glsl"

@pass BrightParts
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _Params; // the spread of the glow, the maximum brightness, the threshold and its softness
out vec4 color;

vec3 Read(vec2 uv) { return min(texture(_SourceTex, uv).rgb, _Params.y); }

void main()
{
    // Each sample is located at a corner of four texels, so the filter returns their average.
    vec3 light = Read(uv);
    if (_BLOOM_HQ)
    {
        vec2 texel = 1.0 / vec2(textureSize(_SourceTex, 0));
        vec3 corners[4] = vec3[](Read(uv + texel * vec2(-2, -2)), Read(uv + texel * vec2(2, -2)),
            Read(uv + texel * vec2(-2, 2)), Read(uv + texel * vec2(2, 2)));
        // Weight bright samples less, because single bright texels would make the glow flicker.
        float weight = 2.0 / (1.0 + max(light.r, max(light.g, light.b)));
        vec4 sum = vec4(light, 1.0) * weight;
        for (int i = 0; i < 4; i++)
            sum += vec4(corners[i], 1.0) / (1.0 + max(corners[i].r, max(corners[i].g, corners[i].b)));
        light = sum.rgb / sum.a;
    }
    float brightness = max(light.r, max(light.g, light.b));
    float soft = clamp(brightness - _Params.z + _Params.w, 0.0, 2.0 * _Params.w);
    soft = soft * soft / (4.0 * _Params.w + 1e-4);
    color = vec4(light * max(brightness - _Params.z, soft) / max(brightness, 1e-4), 1.0);
}
