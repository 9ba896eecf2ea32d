// Sharpens "_SourceTex". Both functions require uv.
uniform vec4 u_Con3; // zw: the size of a pixel
uniform float u_FsrRCASLimit, u_Sharpness, u_MaxLum, u_MinLum, u_Step;

// Maps light of any strength to the range from 0 to 1.
vec3 Compress(vec3 light)
{
    light = min(light, 1000.0);
    return light / (1.0 + max(max(light.r, light.g), light.b));
}

vec3 CompressedAt(vec2 uv) { return Compress(texture(_SourceTex, uv).rgb); }

// Returns a neighboring pixel. texelFetch is much faster here than a filtered sample.
vec3 CompressedNeighbor(int x, int y)
{
    ivec2 size = textureSize(_SourceTex, 0);
    return Compress(texelFetch(_SourceTex, clamp(ivec2(uv * vec2(size)) + ivec2(x, y), ivec2(0), size - 1), 0).rgb);
}

// Sharpens as much as the neighbors allow: the result stays between black and white, and strong edges remain unchanged.
vec3 SharpenByContrast(vec3 light)
{
    const float MaxStrength = 0.1875; // at 0.25 the divisor could become zero
    vec3 center = Compress(light);
    vec3 above = CompressedNeighbor(0, 1), below = CompressedNeighbor(0, -1);
    vec3 right = CompressedNeighbor(1, 0), left = CompressedNeighbor(-1, 0);
    vec3 low = min(min(above, below), min(left, right));
    vec3 high = max(max(above, below), max(left, right));
    vec3 limits = max(-low / max(4.0 * high, 1e-4), (1.0 - high) / min(4.0 * low - 4.0, -1e-4));
    float strength = clamp(max(max(limits.r, limits.g), limits.b), -min(u_FsrRCASLimit, MaxStrength), 0.0);
    vec3 sharp = (strength * (above + below + left + right) + center) / (4.0 * strength + 1.0);
    // Limit the result to the range of the neighbors. Otherwise single pixels in front of a bright sky could become white or
    // black.
    low *= 0.75 + 0.25 * low;
    high *= 1.25 - 0.25 * high;
    sharp = clamp(sharp, min(low, center), max(high, center));
    sharp = min(sharp, 0.999);
    return sharp / (1.0 - max(max(sharp.r, sharp.g), sharp.b));
}

// Adds the difference between the brightness of a pixel and its surroundings, within limits.
vec3 SharpenByBrightness(vec3 light)
{
    const vec3 Brightness = vec3(0.2126, 0.7152, 0.0722);
    vec2 step = u_Con3.zw * u_Step;
    vec3 around = CompressedAt(uv + step) + CompressedAt(uv - step) + CompressedAt(uv + vec2(step.x, -step.y))
        + CompressedAt(uv + vec2(-step.x, step.y));
    vec3 center = Compress(light);
    float brightness = dot(center, Brightness);
    float change = clamp((brightness - dot(around, Brightness) * 0.25) * u_Sharpness, u_MinLum, u_MaxLum);
    return light * max(1.0 + change / max(brightness, 0.01), 0.0);
}
