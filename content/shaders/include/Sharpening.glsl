// Brings out what is small in "_SourceTex". Both need uv.
uniform vec4 u_Con3; // zw: the size of a pixel
uniform float u_FsrRCASLimit, u_Sharpness, u_MaxLum, u_MinLum, u_Step;

// Light from 0 to 1, whatever its strength.
vec3 Limited(vec3 light)
{
    light = min(light, 1000.0);
    return light / (1.0 + max(max(light.r, light.g), light.b));
}

vec3 LimitedAt(vec2 at) { return Limited(texture(_SourceTex, at).rgb); }

// A pixel so many steps away. Without a mean of its neighbours it is read in a fraction of the time.
vec3 LimitedBeside(int x, int y)
{
    ivec2 size = textureSize(_SourceTex, 0);
    return Limited(texelFetch(_SourceTex, clamp(ivec2(uv * vec2(size)) + ivec2(x, y), ivec2(0), size - 1), 0).rgb);
}

// As much as the neighbours allow: nothing gets brighter or darker than white or black, and strong edges stay as they are.
vec3 SharpByContrast(vec3 light)
{
    const float Most = 0.1875; // at a quarter nothing would be left of the pixel itself to divide by
    vec3 middle = Limited(light);
    vec3 above = LimitedBeside(0, 1), below = LimitedBeside(0, -1);
    vec3 right = LimitedBeside(1, 0), left = LimitedBeside(-1, 0);
    vec3 low = min(min(above, below), min(left, right));
    vec3 high = max(max(above, below), max(left, right));
    vec3 room = max(-low / max(4.0 * high, 1e-4), (1.0 - high) / min(4.0 * low - 4.0, -1e-4));
    float share = clamp(max(max(room.r, room.g), room.b), -min(u_FsrRCASLimit, Most), 0.0);
    vec3 sharp = (share * (above + below + left + right) + middle) / (4.0 * share + 1.0);
    // No pixel becomes much brighter or darker than its neighbours: before a bright sky, single pixels would be white or black dots.
    low *= 0.75 + 0.25 * low;
    high *= 1.25 - 0.25 * high;
    sharp = clamp(sharp, min(low, middle), max(high, middle));
    sharp = min(sharp, 0.999);
    return sharp / (1.0 - max(max(sharp.r, sharp.g), sharp.b));
}

// By how much a pixel is brighter than those around it, within limits.
vec3 SharpByBrightness(vec3 light)
{
    const vec3 Brightness = vec3(0.2126, 0.7152, 0.0722);
    vec2 step = u_Con3.zw * u_Step;
    vec3 around = LimitedAt(uv + step) + LimitedAt(uv - step) + LimitedAt(uv + vec2(step.x, -step.y)) + LimitedAt(uv + vec2(-step.x, step.y));
    vec3 middle = Limited(light);
    float own = dot(middle, Brightness);
    float more = clamp((own - dot(around, Brightness) * 0.25) * u_Sharpness, u_MinLum, u_MaxLum);
    return light * max(1.0 + more / max(own, 0.01), 0.0);
}
