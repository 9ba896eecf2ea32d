// What an object's shader says about the surface at one point, for all passes that light or store it.
struct Surface
{
    vec3 albedo; // linear
    float alpha;
    vec3 normal; // in the world, length 1
    float metallic;
    float smoothness;
    float occlusion; // 1 in the open
    vec3 emission;
    float transmission; // share of the light from behind that shines through: leaves
    float shade; // how dark the main light's shadows are on it, as a share of what they are elsewhere
};

Surface NewSurface(vec3 albedo, float alpha, vec3 normal)
{
    return Surface(albedo, alpha, normal, 0.0, 0.5, 1.0, vec3(0.0), 0.0, 1.0);
}

// A normal map's texel as a direction. Maps hold all three components, or x and y alone.
vec3 UnpackNormal(vec4 texel, float scale)
{
    vec3 n = texel.xyz * 2.0 - 1.0;
    n.xy *= scale;
    n.z = sqrt(max(1.0 - dot(n.xy, n.xy), 0.0001));
    return n;
}
