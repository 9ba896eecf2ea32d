#ifndef VERTEX
// Samples an enlarged texture smoothly: a cubic B-spline over 16 texels with 4 samples.
vec3 SampleSmooth(sampler2D source, vec2 uv)
{
    vec2 size = vec2(textureSize(source, 0));
    vec2 position = uv * size + 0.5;
    vec2 texel = floor(position);
    vec2 f = position - texel;
    vec2 f2 = f * f;
    vec2 w0 = (1.0 - f) * (1.0 - f) * (1.0 - f) / 6.0;
    vec2 w1 = 2.0 / 3.0 + f2 * (0.5 * f - 1.0);
    vec2 w3 = f2 * f / 6.0;
    vec2 w2 = 1.0 - w0 - w1 - w3;
    vec2 left = w0 + w1, right = w2 + w3;
    vec2 a = (texel - 1.5 + w1 / left) / size;
    vec2 b = (texel + 0.5 + w3 / right) / size;
    return left.y * (left.x * texture(source, a).rgb + right.x * texture(source, vec2(b.x, a.y)).rgb)
        + right.y * (left.x * texture(source, vec2(a.x, b.y)).rgb + right.x * texture(source, b).rgb);
}
#endif
