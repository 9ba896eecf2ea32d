// Follows rays from surface to surface through the picture, with large steps where the pyramid of depths is empty. Needs Camera.glsl
// and GBufferPacking.glsl before it.
uniform sampler2D _HZBTexture; // g: the nearest depth below each texel; the first level has half the picture's size
uniform sampler2D _CameraDepthTexture, _NormalTexture, _SceneTexture;
uniform float _HZBMaxMip;
uniform vec4 _SSJitter; // zw: another place in the noise for each frame, 0 to 1

vec3 NormalAt(ivec2 pixel)
{
    float metallic;
    return UnpackNormalAndMetallic(texelFetch(_NormalTexture, pixel, 0).rgb, metallic);
}

// Two numbers from 0 to 1 that differ from those of the neighbours as much as they can.
vec2 Noise(sampler2D blueNoise, ivec2 pixel)
{
    ivec2 at = pixel + ivec2(_SSJitter.zw * 64.0);
    return fract(vec2(texelFetch(blueNoise, at & 63, 0).r, texelFetch(blueNoise, (at + ivec2(29, 41)) & 63, 0).r) + _SSJitter.zw);
}

// Turns a direction from around +z to around the normal.
vec3 Around(vec3 normal, vec3 direction)
{
    vec3 side = normalize(cross(abs(normal.y) < 0.9 ? vec3(0.0, 1.0, 0.0) : vec3(1.0, 0.0, 0.0), normal));
    return side * direction.x + cross(normal, side) * direction.y + normal * direction.z;
}

// The nearest depth below a cell. Without a graphics card, neighbouring pixels read the same level whatever they ask for: so each of
// the levels in use has a read of its own.
float NearestIn(ivec2 cell, int level)
{
    if (level == 0)
        return texelFetch(_HZBTexture, cell, 0).g;
    return level == 2 ? texelFetch(_HZBTexture, cell, 2).g : texelFetch(_HZBTexture, cell, 4).g;
}

// Whether a ray of this reach meets something that the picture shows. met: where; share: how far along the reach.
bool FollowRay(vec3 from, vec3 way, float reach, out vec2 met, out float share)
{
    met = vec2(0.0);
    share = 1.0;
    vec4 first = nbrp_MatrixVP * vec4(from, 1.0), last = nbrp_MatrixVP * vec4(from + way * reach, 1.0);
    float nearest = _ProjectionParams.y;
    if (last.w < nearest)
        last = mix(first, last, 0.98 * (first.w - nearest) / max(first.w - last.w, 1e-5));
    vec3 size = vec3(_ScreenSize.xy, 1.0);
    vec3 start = (first.xyz / first.w * 0.5 + 0.5) * size;
    vec3 path = (last.xyz / last.w * 0.5 + 0.5) * size - start;
    // Never along the edges of cells.
    path.xy += vec2(equal(path.xy, vec2(0.0))) * 1e-3;
    vec2 ends = (mix(vec2(0.0), size.xy, greaterThan(path.xy, vec2(0.0))) - start.xy) / path.xy;
    float end = min(min(ends.x, ends.y), 1.0);
    float pixel = 1.0 / max(abs(path.x), abs(path.y));
    int highest = min(min(int(_HZBMaxMip), textureQueryLevels(_HZBTexture)) - 1, 4) & 6;
    int level = 0;
    float t = 1.5 * pixel;
    for (int i = 0; i < 96 && t < end; i++)
    {
        vec3 here = start + path * t;
        int wide = 2 << level;
        ivec2 cells = max(textureSize(_HZBTexture, 0) >> level, 1) - 1;
        ivec2 cell = min(ivec2(here.xy) / wide, cells);
        vec2 edges = mix(vec2(cell), vec2(cell + 1), greaterThan(path.xy, vec2(0.0))) * float(wide);
        vec2 there = (edges - start.xy) / path.xy;
        // The last cells stand for what is left over too.
        float next = max(min(there.x > t ? there.x : end, there.y > t ? there.y : end), t) + 0.02 * pixel;
        float deepest = max(here.z, start.z + path.z * next), surface = NearestIn(cell, level);
        if (deepest < surface)
        {
            t = next;
            level = min(level + 2, highest);
        }
        else if (level > 0)
        {
            // Up to the depth of the nearest surface there is nothing.
            t = here.z < surface ? (surface - start.z) / path.z : t;
            level -= 2;
        }
        else
        {
            vec3 middle = start + path * min((t + next) * 0.5, end);
            float seen = DistanceOf(texelFetch(_CameraDepthTexture, ivec2(middle.xy), 0).r);
            float behind = DistanceOf(middle.z) - seen;
            float step = abs(DistanceOf(start.z + path.z * next) - DistanceOf(here.z));
            // A ray meets no surface from behind: it is the one that it has just left.
            if (behind > 0.0 && behind < 2.0 * step + 0.1 + 0.03 * seen && dot(NormalAt(ivec2(middle.xy)), way) < 0.0)
            {
                met = middle.xy / size.xy;
                // Along the ray in the world, not in the picture.
                float place = (t + next) * 0.5;
                share = clamp(place * first.w / mix(last.w, first.w, place), 0.0, 1.0);
                return true;
            }
            t = next;
        }
    }
    return false;
}
