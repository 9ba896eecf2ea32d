// Octahedral mapping of directions to a square from -1 to 1. The z axis maps to the center.
vec2 FoldDirection(vec3 n)
{
    n /= abs(n.x) + abs(n.y) + abs(n.z);
    vec2 sides = vec2(n.x >= 0.0 ? 1.0 : -1.0, n.y >= 0.0 ? 1.0 : -1.0);
    return n.z >= 0.0 ? n.xy : (1.0 - abs(n.yx)) * sides;
}

vec3 UnfoldDirection(vec2 f)
{
    vec3 n = vec3(f, 1.0 - abs(f.x) - abs(f.y));
    float below = max(-n.z, 0.0);
    n.xy += vec2(n.x >= 0.0 ? -below : below, n.y >= 0.0 ? -below : below);
    return normalize(n);
}
