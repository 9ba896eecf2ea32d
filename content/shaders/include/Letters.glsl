// How the letters of texts come onto the screen. Their texture says how much of each texel they cover.

// How much of this pixel is covered. Where the texture is seen smaller than it is, as on a board far away, a pixel has several texels.
float Covered(sampler2D letters, vec2 at)
{
    vec2 right = dFdx(at), up = dFdy(at);
    vec2 texels = (abs(right) + abs(up)) * vec2(textureSize(letters, 0));
    ivec2 taps = ivec2(clamp(ceil(texels - 0.1), 1.0, 4.0));
    float sum = 0.0;
    for (int y = 0; y < taps.y; y++)
        for (int x = 0; x < taps.x; x++)
        {
            vec2 part = (vec2(x, y) + 0.5) / vec2(taps) - 0.5;
            sum += textureLod(letters, at + (abs(right) + abs(up)) * part, 0.0).r;
        }
    return sum / float(taps.x * taps.y);
}

// Light adds up, but eyes compare: half covered by black looks nearly white, half covered by white nearly white as well. So the edges of
// dark letters are drawn stronger and those of light ones weaker, or else small texts would be thin in one case and fat in the other.
float Opacity(float covered, vec3 light)
{
    float seen = sqrt(dot(light, vec3(0.2126, 0.7152, 0.0722)));
    return covered * mix(2.0 - covered, 0.5 + 0.5 * covered, clamp(seen, 0.0, 1.0));
}
