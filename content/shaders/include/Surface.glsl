// The surface properties at a point, for all passes that light or store the surface.
struct Surface
{
    vec3 albedo; // linear
    float alpha;
    vec3 normal; // normalized, in world space
    float metallic;
    float smoothness;
    float occlusion; // 1 for no occlusion
    vec3 emission;
    float transmission; // the fraction of light from behind that passes through, for example in leaves
    float shade; // the strength of the main light's shadows, from 0 to 1
};

Surface NewSurface(vec3 albedo, float alpha, vec3 normal)
{
    return Surface(albedo, alpha, normal, 0.0, 0.5, 1.0, vec3(0.0), 0.0, 1.0);
}

// Returns the normal for a normal map value. The map can contain all three components or only x and y.
vec3 UnpackNormal(vec4 texel, float scale)
{
    vec3 n = texel.xyz * 2.0 - 1.0;
    n.xy *= scale;
    n.z = sqrt(max(1.0 - dot(n.xy, n.xy), 0.0001));
    return n;
}
