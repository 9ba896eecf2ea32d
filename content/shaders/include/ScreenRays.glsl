// Screen space ray tracing. It skips empty space with the help of a depth pyramid. Include Camera.glsl and GBufferPacking.glsl
// first.
uniform sampler2D _HZBTexture; // g: the nearest depth below each texel; the first level has half the screen resolution
uniform sampler2D _CameraDepthTexture, _NormalTexture, _SceneTexture;
uniform float _HZBMaxMip;
uniform vec4 _SSJitter; // zw: the noise offset of the frame, from 0 to 1

vec3 NormalAt(ivec2 pixel)
{
    float metallic;
    return UnpackNormalAndMetallic(texelFetch(_NormalTexture, pixel, 0).rgb, metallic);
}

// Returns two noise values from 0 to 1, which differ strongly between neighboring pixels.
vec2 Noise(sampler2D blueNoise, ivec2 pixel)
{
    ivec2 texel = pixel + ivec2(_SSJitter.zw * 64.0);
    return fract(vec2(texelFetch(blueNoise, texel & 63, 0).r, texelFetch(blueNoise, (texel + ivec2(29, 41)) & 63, 0).r)
        + _SSJitter.zw);
}

// Rotates a direction from the z axis to the normal.
vec3 RotateToNormal(vec3 normal, vec3 direction)
{
    vec3 side = normalize(cross(abs(normal.y) < 0.9 ? vec3(0.0, 1.0, 0.0) : vec3(1.0, 0.0, 0.0), normal));
    return side * direction.x + cross(normal, side) * direction.y + normal * direction.z;
}

// Returns the nearest depth in a cell. Each level has its own read: with software rendering, neighboring pixels would otherwise
// all read the same level.
float NearestDepth(ivec2 cell, int level)
{
    if (level == 0)
        return texelFetch(_HZBTexture, cell, 0).g;
    return level == 2 ? texelFetch(_HZBTexture, cell, 2).g : texelFetch(_HZBTexture, cell, 4).g;
}

// Returns whether a ray hits a visible surface within its length. hit: the screen position of the hit. fraction: the distance
// as a fraction of the length.
bool TraceRay(vec3 origin, vec3 direction, float range, out vec2 hit, out float fraction)
{
    hit = vec2(0.0);
    fraction = 1.0;
    vec4 first = nbrp_MatrixVP * vec4(origin, 1.0), last = nbrp_MatrixVP * vec4(origin + direction * range, 1.0);
    float nearest = _ProjectionParams.y;
    if (last.w < nearest)
        last = mix(first, last, 0.98 * (first.w - nearest) / max(first.w - last.w, 1e-5));
    vec3 size = vec3(_ScreenSize.xy, 1.0);
    vec3 start = (first.xyz / first.w * 0.5 + 0.5) * size;
    vec3 path = (last.xyz / last.w * 0.5 + 0.5) * size - start;
    // Avoid rays that run exactly along cell edges.
    path.xy += vec2(equal(path.xy, vec2(0.0))) * 1e-3;
    vec2 ends = (mix(vec2(0.0), size.xy, greaterThan(path.xy, vec2(0.0))) - start.xy) / path.xy;
    float end = min(min(ends.x, ends.y), 1.0);
    float pixel = 1.0 / max(abs(path.x), abs(path.y));
    int highest = min(min(int(_HZBMaxMip), textureQueryLevels(_HZBTexture)) - 1, 4) & 6;
    int level = 0;
    float t = 1.5 * pixel;
    for (int i = 0; i < 96 && t < end; i++)
    {
        vec3 position = start + path * t;
        int cellSize = 2 << level;
        ivec2 cells = max(textureSize(_HZBTexture, 0) >> level, 1) - 1;
        ivec2 cell = min(ivec2(position.xy) / cellSize, cells);
        vec2 edges = mix(vec2(cell), vec2(cell + 1), greaterThan(path.xy, vec2(0.0))) * float(cellSize);
        vec2 exits = (edges - start.xy) / path.xy;
        // Cells at the edge also cover the remaining pixels if the size is not divisible.
        float next = max(min(exits.x > t ? exits.x : end, exits.y > t ? exits.y : end), t) + 0.02 * pixel;
        float deepest = max(position.z, start.z + path.z * next), surface = NearestDepth(cell, level);
        if (deepest < surface)
        {
            t = next;
            level = min(level + 2, highest);
        }
        else if (level > 0)
        {
            // The space up to the nearest surface of the cell is empty.
            t = position.z < surface ? (surface - start.z) / path.z : t;
            level -= 2;
        }
        else
        {
            vec3 center = start + path * min((t + next) * 0.5, end);
            float surfaceDistance = ViewDistance(texelFetch(_CameraDepthTexture, ivec2(center.xy), 0).r);
            float behind = ViewDistance(center.z) - surfaceDistance;
            float step = abs(ViewDistance(start.z + path.z * next) - ViewDistance(position.z));
            // Ignore back faces: they belong to the surface where the ray started.
            if (behind > 0.0 && behind < 2.0 * step + 0.1 + 0.03 * surfaceDistance
                && dot(NormalAt(ivec2(center.xy)), direction) < 0.0)
            {
                hit = center.xy / size.xy;
                // Convert the position on the screen to a fraction of the distance in the world.
                float screenFraction = (t + next) * 0.5;
                fraction = clamp(screenFraction * first.w / mix(last.w, first.w, screenFraction), 0.0, 1.0);
                return true;
            }
            t = next;
        }
    }
    return false;
}
