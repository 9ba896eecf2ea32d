// Enlarges "InputTexture". Each pixel is a mean of the twelve texels around its place, taken along the edge that runs there: so edges stay
// sharp and have no steps. With ONE_EDGE the edge is looked for once, and not at each of the four nearest texels.
uniform sampler2D InputTexture;
uniform vec4 u_Con0; // from pixels of the target to texels
uniform vec4 u_Con1; // xy: the size of a texel

//     0  1
//  2  3  4  5
//  6  7  8  9
//    10 11
const vec2 Places[12] = vec2[](
    vec2(0, -1), vec2(1, -1), vec2(-1, 0), vec2(0, 0), vec2(1, 0), vec2(2, 0),
    vec2(-1, 1), vec2(0, 1), vec2(1, 1), vec2(2, 1), vec2(0, 2), vec2(1, 2));

// Adds the direction in which the brightness changes, and how much it does so to one side only, as at an edge.
void AddEdge(inout vec3 edge, float weight, vec2 before, float middle, vec2 after)
{
    vec2 change = after - before;
    vec2 most = max(max(abs(after - middle), abs(middle - before)), 1e-5);
    vec2 share = min(abs(change) / most, 1.0);
    edge += vec3(change, dot(share, share)) * weight;
}

vec4 Enlarged(vec2 pixel, vec2 uv)
{
    vec2 place = pixel * u_Con0.xy + u_Con0.zw;
    vec2 texel = floor(place);
    vec2 f = place - texel;
    vec3 c[12];
    float l[12];
    for (int i = 0; i < 12; i++)
    {
        // As bright as the eye sees it.
        c[i] = sqrt(clamp(texture(InputTexture, (texel + Places[i] + 0.5) * u_Con1.xy).rgb, 0.0, 1.0));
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

    // Across the edge the mean is narrow, along it long.
    vec2 across = dot(edge.xy, edge.xy) < 1.0 / 32768.0 ? vec2(1.0, 0.0) : normalize(edge.xy);
    float strength = edge.z * edge.z * 0.25;
    float diagonal = 1.0 / max(abs(across.x), abs(across.y));
    vec2 shape = vec2(1.0 + (diagonal - 1.0) * strength, 1.0 - 0.5 * strength);
    float lobe = 0.5 - 0.29 * strength;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 12; i++)
    {
        vec2 away = Places[i] - f;
        vec2 v = vec2(dot(away, across), dot(away, vec2(-across.y, across.x))) * shape;
        float d = min(dot(v, v), 1.0 / lobe);
        float window = lobe * d - 1.0;
        float wave = 0.4 * d - 1.0;
        sum += vec4(c[i], 1.0) * (window * window * (1.5625 * wave * wave - 0.5625));
    }
    // Nothing gets brighter or darker than the four texels around the place.
    vec3 low = min(min(c[3], c[4]), min(c[7], c[8]));
    vec3 high = max(max(c[3], c[4]), max(c[7], c[8]));
    vec3 seen = clamp(sum.rgb / sum.a, low, high);
    return vec4(seen * seen, texture(InputTexture, uv).a);
}
