// The lamps of the deferred path, and the space that each of them reaches. Needs Camera.glsl before it.
struct StoredLamp
{
    vec4 place; // xyz, range
    vec4 color; // rgb, light layers
    vec4 attenuation; // as _AdditionalLightsAttenuation
    vec4 direction; // a spot's, from what it lights to it; w: its number among the additional lights, or -1
    vec4 cone; // sine and cosine of half its angle; 0, 0 for a point light
};

layout(std140) uniform StoredLamps
{
    vec4 _StoredLamps[256 * 5]; // the members of each lamp, one after the other
};
uniform int _FirstLamp; // the draw's instances show the lamps from here on

StoredLamp LampAt(int i)
{
    i *= 5;
    return StoredLamp(_StoredLamps[i], _StoredLamps[i + 1], _StoredLamps[i + 2], _StoredLamps[i + 3], _StoredLamps[i + 4]);
}

#ifdef VERTEX
// Where a corner of the mesh around the lamp lies: a sphere, or half a one that is bent into the cone of a spot.
vec3 CornerOfVolume(StoredLamp lamp, vec3 corner)
{
    if (lamp.cone == vec4(0.0))
        return lamp.place.xyz + corner * lamp.place.w;
    vec2 c = lamp.cone.xy;
    if (corner != vec3(0.0))
    {
        // The rim goes to the edge of the cone and the rest follows. The flat sides of the mesh need a little more room.
        corner = normalize(vec3(corner.xy * c.x, c.y + corner.z * (1.0 - c.y))) * lamp.place.w;
        float rim = c.y * lamp.place.w;
        corner = (corner - vec3(0.0, 0.0, rim)) * (1.0 + 0.07 * c.x) + vec3(0.0, 0.0, rim);
    }
    vec3 ahead = -lamp.direction.xyz;
    vec3 side = normalize(abs(ahead.y) < 0.9 ? cross(vec3(0.0, 1.0, 0.0), ahead) : cross(vec3(1.0, 0.0, 0.0), ahead));
    return lamp.place.xyz + side * corner.x + cross(ahead, side) * corner.y + ahead * corner.z;
}
#endif
