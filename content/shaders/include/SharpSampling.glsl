#ifndef VERTEX
// Samples a texture with a bicubic filter, which avoids the blur of repeated bilinear sampling. It uses five samples and omits
// the corners.
vec4 SampleBicubic(sampler2D source, vec2 uv)
{
    vec2 size = vec2(textureSize(source, 0));
    vec2 position = uv * size;
    vec2 center = floor(position - 0.5) + 0.5;
    vec2 f = position - center;
    vec2 w0 = f * (f * (1.0 - 0.5 * f) - 0.5);
    vec2 w1 = 1.0 + f * f * (1.5 * f - 2.5);
    vec2 w2 = f * (0.5 + f * (2.0 - 1.5 * f));
    vec2 w3 = f * f * (0.5 * f - 0.5);
    vec2 inner = w1 + w2;
    vec2 before = (center - 1.0) / size, between = (center + w2 / inner) / size, after = (center + 2.0) / size;
    // At a texel center, as in a static image, one sample is enough. A larger tolerance would blur slow camera movements.
    int sampleCount = all(lessThan(abs(f - round(f)), vec2(1.0 / 1024.0))) ? 1 : 5;
    vec4 sum = vec4(0.0);
    float weights = 0.0;
    for (int i = 0; i < sampleCount; i++)
    {
        vec2 sampleUV = vec2(i == 1 ? before.x : i == 2 ? after.x : between.x,
            i == 3 ? before.y : i == 4 ? after.y : between.y);
        float weight = (i == 1 ? w0.x : i == 2 ? w3.x : inner.x) * (i == 3 ? w0.y : i == 4 ? w3.y : inner.y);
        sum += textureLod(source, sampleUV, 0.0) * weight;
        weights += weight;
    }
    return sum / weights;
}
#endif
