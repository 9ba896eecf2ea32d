// Upscales "InputTexture". Each pixel is a weighted average of the twelve texels around it, stretched along the local edge,
// which keeps edges sharp and smooth. With ONE_EDGE the edge direction is determined once instead of for each of the four
// nearest texels.
uniform sampler2D InputTexture;
uniform vec4 u_Con0; // scale and offset from target pixels to texels
uniform vec4 u_Con1; // xy: the size of a texel

//     0  1
//  2  3  4  5
//  6  7  8  9
//    10 11
const vec2 Offsets[12] = vec2[](
    vec2(0, -1), vec2(1, -1), vec2(-1, 0), vec2(0, 0), vec2(1, 0), vec2(2, 0),
    vec2(-1, 1), vec2(0, 1), vec2(1, 1), vec2(2, 1), vec2(0, 2), vec2(1, 2));

// Adds the direction in which the brightness changes, and whether it changes to one side only, as at an edge.
void AddEdge(inout vec3 edge, float weight, vec2 before, float middle, vec2 after)
{
    vec2 change = after - before;
    vec2 maxChange = max(max(abs(after - middle), abs(middle - before)), 1e-5);
    vec2 ratio = min(abs(change) / maxChange, 1.0);
    edge += vec3(change, dot(ratio, ratio)) * weight;
}

vec4 Upscale(vec2 pixel, vec2 uv)
{
    vec2 position = pixel * u_Con0.xy + u_Con0.zw;
    vec2 texel = floor(position);
    vec2 f = position - texel;
    vec3 c[12];
    float l[12];
    for (int i = 0; i < 12; i++)
    {
        // Use the square root to approximate the perceived brightness.
        c[i] = sqrt(clamp(texture(InputTexture, (texel + Offsets[i] + 0.5) * u_Con1.xy).rgb, 0.0, 1.0));
        l[i] = dot(c[i], vec3(0.5, 1.0, 0.5));
    }

    vec3 edge = vec3(0.0);
    vec4 near = vec4((1.0 - f.x) * (1.0 - f.y), f.x * (1.0 - f.y), (1.0 - f.x) * f.y, f.x * f.y);
#ifdef ONE_EDGE
    vec2 before = vec2(dot(near, vec4(l[2], l[3], l[6], l[7])), dot(near, vec4(l[0], l[1], l[3], l[4])));
    vec2 after = vec2(dot(near, vec4(l[4], l[5], l[8], l[9])), dot(near, vec4(l[7], l[8], l[10], l[11])));
    AddEdge(edge, 1.0, before, dot(near, vec4(l[3], l[4], l[7], l[8])), after);
#else
    AddEdge(edge, near.x, vec2(l[2], l[0]), l[3], vec2(l[4], l[7]));
    AddEdge(edge, near.y, vec2(l[3], l[1]), l[4], vec2(l[5], l[8]));
    AddEdge(edge, near.z, vec2(l[6], l[3]), l[7], vec2(l[8], l[10]));
    AddEdge(edge, near.w, vec2(l[7], l[4]), l[8], vec2(l[9], l[11]));
#endif

    // Make the filter kernel narrow across the edge and long along it.
    vec2 across = dot(edge.xy, edge.xy) < 1.0 / 32768.0 ? vec2(1.0, 0.0) : normalize(edge.xy);
    float strength = edge.z * edge.z * 0.25;
    float diagonal = 1.0 / max(abs(across.x), abs(across.y));
    vec2 shape = vec2(1.0 + (diagonal - 1.0) * strength, 1.0 - 0.5 * strength);
    float lobe = 0.5 - 0.29 * strength;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 12; i++)
    {
        vec2 offset = Offsets[i] - f;
        vec2 v = vec2(dot(offset, across), dot(offset, vec2(-across.y, across.x))) * shape;
        float d = min(dot(v, v), 1.0 / lobe);
        float window = lobe * d - 1.0;
        float wave = 0.4 * d - 1.0;
        sum += vec4(c[i], 1.0) * (window * window * (1.5625 * wave * wave - 0.5625));
    }
    // Limit the result to the range of the four nearest texels.
    vec3 low = min(min(c[3], c[4]), min(c[7], c[8]));
    vec3 high = max(max(c[3], c[4]), max(c[7], c[8]));
    vec3 result = clamp(sum.rgb / sum.a, low, high);
    return vec4(result * result, texture(InputTexture, uv).a);
}
