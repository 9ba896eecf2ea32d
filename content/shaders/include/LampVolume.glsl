// The point and spot lights of the deferred path, and the meshes that cover their range. Include Camera.glsl first.
struct StoredLight
{
    vec4 position; // xyz, range
    vec4 color; // rgb, light layers
    vec4 attenuation; // same format as _AdditionalLightsAttenuation
    vec4 direction; // the direction from the lit surface to a spot light; w: the index of the additional light, or -1
    vec4 cone; // the sine and cosine of half the spot angle; 0, 0 for a point light
};

layout(std140) uniform StoredLamps
{
    vec4 _StoredLamps[256 * 5]; // five vectors per light, in the order of StoredLight
};
uniform int _FirstLamp; // the index of the light for the first instance of the draw call

StoredLight LightAt(int i)
{
    i *= 5;
    return StoredLight(_StoredLamps[i], _StoredLamps[i + 1], _StoredLamps[i + 2], _StoredLamps[i + 3], _StoredLamps[i + 4]);
}

#ifdef VERTEX
// Returns the world position of a vertex of the light's mesh: a sphere for point lights, and a hemisphere bent into a cone for
// spot lights.
vec3 VolumeVertex(StoredLight light, vec3 vertex)
{
    if (light.cone == vec4(0.0))
        return light.position.xyz + vertex * light.position.w;
    vec2 c = light.cone.xy;
    if (vertex != vec3(0.0))
    {
        // Move the rim of the hemisphere to the edge of the cone. Enlarge the mesh slightly, because its faces are flat.
        vertex = normalize(vec3(vertex.xy * c.x, c.y + vertex.z * (1.0 - c.y))) * light.position.w;
        float rim = c.y * light.position.w;
        vertex = (vertex - vec3(0.0, 0.0, rim)) * (1.0 + 0.07 * c.x) + vec3(0.0, 0.0, rim);
    }
    vec3 ahead = -light.direction.xyz;
    vec3 side = normalize(abs(ahead.y) < 0.9 ? cross(vec3(0.0, 1.0, 0.0), ahead) : cross(vec3(1.0, 0.0, 0.0), ahead));
    return light.position.xyz + side * vertex.x + cross(ahead, side) * vertex.y + ahead * vertex.z;
}
#endif
