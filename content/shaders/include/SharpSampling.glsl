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
    vec4 sum = texture(source, between) * (inner.x * inner.y);
    sum += texture(source, vec2(between.x, before.y)) * (inner.x * w0.y) + texture(source, vec2(between.x, after.y)) * (inner.x * w3.y);
    sum += texture(source, vec2(before.x, between.y)) * (w0.x * inner.y) + texture(source, vec2(after.x, between.y)) * (w3.x * inner.y);
    return sum / (inner.x * inner.y + inner.x * (w0.y + w3.y) + inner.y * (w0.x + w3.x));
}
#endif
