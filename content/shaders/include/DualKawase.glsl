#ifndef VERTEX
// A wide blur in few reads: on the way to half the size five, on the way back eight. offset widens it.
vec4 KawaseDown(sampler2D source, vec2 at, float offset)
{
    vec2 texel = (0.5 + offset) / vec2(textureSize(source, 0));
    vec4 sum = texture(source, at) * 4.0;
    sum += texture(source, at - texel) + texture(source, at + texel);
    sum += texture(source, at + vec2(texel.x, -texel.y)) + texture(source, at + vec2(-texel.x, texel.y));
    return sum / 8.0;
}

vec4 KawaseUp(sampler2D source, vec2 at, float offset)
{
    vec2 texel = 0.5 * (0.5 + offset) / vec2(textureSize(source, 0));
    vec4 sum = texture(source, at - vec2(2.0 * texel.x, 0.0)) + texture(source, at + vec2(2.0 * texel.x, 0.0));
    sum += texture(source, at - vec2(0.0, 2.0 * texel.y)) + texture(source, at + vec2(0.0, 2.0 * texel.y));
    sum += 2.0 * (texture(source, at - texel) + texture(source, at + texel));
    sum += 2.0 * (texture(source, at + vec2(texel.x, -texel.y)) + texture(source, at + vec2(-texel.x, texel.y)));
    return sum / 12.0;
}
#endif
