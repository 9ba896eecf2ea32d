#ifndef VERTEX
// A texture between its texels, without the blur that reading it again and again would add up to. Five reads; the corners hardly count.
vec4 Sharp(sampler2D source, vec2 at)
{
    vec2 size = vec2(textureSize(source, 0));
    vec2 place = at * size;
    vec2 middle = floor(place - 0.5) + 0.5;
    vec2 f = place - middle;
    vec2 w0 = f * (f * (1.0 - 0.5 * f) - 0.5);
    vec2 w1 = 1.0 + f * f * (1.5 * f - 2.5);
    vec2 w2 = f * (0.5 + f * (2.0 - 1.5 * f));
    vec2 w3 = f * f * (0.5 * f - 0.5);
    vec2 inner = w1 + w2;
    vec2 before = (middle - 1.0) / size, between = (middle + w2 / inner) / size, after = (middle + 2.0) / size;
    // On a texel itself, as in a picture that stands still, the first read is all. Any farther from it, the slowest camera would blur.
    int reads = all(lessThan(abs(f - round(f)), vec2(1.0 / 1024.0))) ? 1 : 5;
    vec4 sum = vec4(0.0);
    float weights = 0.0;
    for (int i = 0; i < reads; i++)
    {
        vec2 from = vec2(i == 1 ? before.x : i == 2 ? after.x : between.x, i == 3 ? before.y : i == 4 ? after.y : between.y);
        float weight = (i == 1 ? w0.x : i == 2 ? w3.x : inner.x) * (i == 3 ? w0.y : i == 4 ? w3.y : inner.y);
        sum += textureLod(source, from, 0.0) * weight;
        weights += weight;
    }
    return sum / weights;
}
#endif
