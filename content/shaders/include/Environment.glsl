// The light from all around: the ambient probe for matte surfaces, the reflection of the surroundings for shiny ones.
layout(std140) uniform Environment
{
    vec4 _AmbientProbe[9];
    vec4 _ReflectionParams; // strength, levels of the cube
};

uniform samplerCube _ReflectionCube;

#ifdef _USE_SKYLIGHT
// What the sky's own capture has found. The buffer holds the light from all around for red, green and blue each: first
// times x, y, z and 1, then times xy, yz, zz and zx; last, for all three, times xx - yy.
layout(std140) uniform SkyIrradianceEnvironmentMap { vec4 skyIrradiance[7]; };
uniform samplerCube SkylightCaptureReflection;

vec3 AmbientLight(vec3 n)
{
    vec4 linear = vec4(n, 1.0);
    vec4 square = n.xyzz * n.yzzx;
    vec3 light = (n.x * n.x - n.y * n.y) * skyIrradiance[6].rgb;
    for (int i = 0; i < 3; i++)
        light[i] += dot(skyIrradiance[i], linear) + dot(skyIrradiance[i + 3], square);
    return max(light, vec3(0.0));
}

vec3 FarReflection(vec3 direction, float roughness)
{
    float level = roughness * (1.7 - 0.7 * roughness) * float(textureQueryLevels(SkylightCaptureReflection) - 1);
    return textureLod(SkylightCaptureReflection, direction, level).rgb;
}
#else
vec3 AmbientLight(vec3 n)
{
    vec3 light = _AmbientProbe[0].rgb + _AmbientProbe[1].rgb * n.y + _AmbientProbe[2].rgb * n.z + _AmbientProbe[3].rgb * n.x
        + _AmbientProbe[4].rgb * (n.x * n.y) + _AmbientProbe[5].rgb * (n.y * n.z) + _AmbientProbe[6].rgb * (3.0 * n.z * n.z - 1.0)
        + _AmbientProbe[7].rgb * (n.x * n.z) + _AmbientProbe[8].rgb * (n.x * n.x - n.y * n.y);
    return max(light, vec3(0.0));
}

vec3 FarReflection(vec3 direction, float roughness)
{
    float level = roughness * (1.7 - 0.7 * roughness) * (_ReflectionParams.y - 1.0);
    return textureLod(_ReflectionCube, direction, level).rgb * _ReflectionParams.x;
}
#endif

#ifdef _REFLECTION_BOXES
// Boxes in which things reflect something else than what lies around all of them. Later ones cover earlier ones.
layout(std140) uniform ReflectionBoxes
{
    vec4 _ReflectionBoxLowest[4]; // a corner, strength
    vec4 _ReflectionBoxHighest[4]; // the corner across, levels of the cube
    vec4 _ReflectionBoxOrigin[4]; // where the picture was taken
};

uniform samplerCube _ReflectionBoxCube0, _ReflectionBoxCube1, _ReflectionBoxCube2, _ReflectionBoxCube3;

vec3 SeenInBox(int box, vec3 direction, float roughness)
{
    float level = roughness * (1.7 - 0.7 * roughness) * (_ReflectionBoxHighest[box].w - 1.0);
    vec4 seen = box == 0 ? textureLod(_ReflectionBoxCube0, direction, level)
        : box == 1 ? textureLod(_ReflectionBoxCube1, direction, level)
        : box == 2 ? textureLod(_ReflectionBoxCube2, direction, level)
        : textureLod(_ReflectionBoxCube3, direction, level);
    return seen.rgb * _ReflectionBoxLowest[box].w;
}

vec3 Reflection(vec3 position, vec3 direction, float roughness)
{
    vec3 seen = FarReflection(direction, roughness);
    for (int i = 0; i < 4; i++)
    {
        vec3 below = position - _ReflectionBoxLowest[i].xyz, above = _ReflectionBoxHighest[i].xyz - position;
        vec3 inside = min(below, above);
        float depth = min(inside.x, min(inside.y, inside.z));
        if (depth <= 0.0)
            continue;
        vec3 way = direction;
#ifdef _REFLECTION_PROBE_BOX_PROJECTION
        // Where the line of sight leaves the box, as seen from where the picture was taken.
        vec3 ends = mix(-below, above, step(0.0, direction)) / direction;
        way = position + direction * min(ends.x, min(ends.y, ends.z)) - _ReflectionBoxOrigin[i].xyz;
#endif
#ifdef _REFLECTION_PROBE_BLENDING
        const float Border = 1.0;
        seen = mix(seen, SeenInBox(i, way, roughness), min(depth / Border, 1.0));
#else
        seen = SeenInBox(i, way, roughness);
#endif
    }
    return seen;
}
#else
vec3 Reflection(vec3 position, vec3 direction, float roughness) { return FarReflection(direction, roughness); }
#endif
