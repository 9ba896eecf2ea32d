#ifndef VERTEX
// A wide blur with few samples: five while the image is reduced to half its size, eight while it is enlarged. "offset" widens
// the blur.
vec4 KawaseDown(sampler2D source, vec2 uv, float offset)
{
    vec2 texel = (0.5 + offset) / vec2(textureSize(source, 0));
    vec4 sum = texture(source, uv) * 4.0;
    sum += texture(source, uv - texel) + texture(source, uv + texel);
    sum += texture(source, uv + vec2(texel.x, -texel.y)) + texture(source, uv + vec2(-texel.x, texel.y));
    return sum / 8.0;
}

vec4 KawaseUp(sampler2D source, vec2 uv, float offset)
{
    vec2 texel = 0.5 * (0.5 + offset) / vec2(textureSize(source, 0));
    vec4 sum = texture(source, uv - vec2(2.0 * texel.x, 0.0)) + texture(source, uv + vec2(2.0 * texel.x, 0.0));
    sum += texture(source, uv - vec2(0.0, 2.0 * texel.y)) + texture(source, uv + vec2(0.0, 2.0 * texel.y));
    sum += 2.0 * (texture(source, uv - texel) + texture(source, uv + texel));
    sum += 2.0 * (texture(source, uv + vec2(texel.x, -texel.y)) + texture(source, uv + vec2(-texel.x, texel.y)));
    return sum / 12.0;
}
#endif
