// The first pass of blooms: what is brighter than a threshold, at half the size.
#include "Camera.glsl"

@pass BrightParts
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _Params; // how far the glow spreads, most light, threshold, its softness
out vec4 color;

vec3 Read(vec2 at) { return min(texture(_SourceTex, at).rgb, _Params.y); }

void main()
{
    // Each read is the mean of four texels, since it falls on their corner.
    vec3 light = Read(uv);
    if (_BLOOM_HQ)
    {
        vec2 texel = 1.0 / vec2(textureSize(_SourceTex, 0));
        vec3 around[4] = vec3[](Read(uv + texel * vec2(-2, -2)), Read(uv + texel * vec2(2, -2)), Read(uv + texel * vec2(-2, 2)),
            Read(uv + texel * vec2(2, 2)));
        // A single bright texel would make the glow flicker: the brighter, the less it counts.
        float weight = 2.0 / (1.0 + max(light.r, max(light.g, light.b)));
        vec4 sum = vec4(light, 1.0) * weight;
        for (int i = 0; i < 4; i++)
            sum += vec4(around[i], 1.0) / (1.0 + max(around[i].r, max(around[i].g, around[i].b)));
        light = sum.rgb / sum.a;
    }
    float brightness = max(light.r, max(light.g, light.b));
    float soft = clamp(brightness - _Params.z + _Params.w, 0.0, 2.0 * _Params.w);
    soft = soft * soft / (4.0 * _Params.w + 1e-4);
    color = vec4(light * max(brightness - _Params.z, soft) / max(brightness, 1e-4), 1.0);
}
