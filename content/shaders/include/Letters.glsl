// Functions for drawing text. The font texture contains the coverage of each texel.

// Returns the coverage of this pixel. If the text is smaller than in the texture, several texels are averaged.
float Coverage(sampler2D letters, vec2 uv)
{
    vec2 right = dFdx(uv), up = dFdy(uv);
    vec2 texels = (abs(right) + abs(up)) * vec2(textureSize(letters, 0));
    ivec2 taps = ivec2(clamp(ceil(texels - 0.1), 1.0, 4.0));
    float sum = 0.0;
    for (int y = 0; y < taps.y; y++)
        for (int x = 0; x < taps.x; x++)
        {
            vec2 offset = (vec2(x, y) + 0.5) / vec2(taps) - 0.5;
            sum += textureLod(letters, uv + (abs(right) + abs(up)) * offset, 0.0).r;
        }
    return sum / float(taps.x * taps.y);
}

// Returns the opacity for a coverage and a text color. Blending is linear, but perceived brightness is not: without this
// correction, small dark text would look too thin and small light text too bold.
float Opacity(float coverage, vec3 light)
{
    float brightness = sqrt(dot(light, vec3(0.2126, 0.7152, 0.0722)));
    return coverage * mix(2.0 - coverage, 0.5 + 0.5 * coverage, clamp(brightness, 0.0, 1.0));
}
