// Environment lighting: ambient light for diffuse surfaces, reflections for smooth ones.
layout(std140) uniform Environment
{
    vec4 _AmbientProbe[9];
    vec4 _ReflectionParams; // the intensity, and the number of mip levels
};

uniform samplerCube _ReflectionCube;

#ifdef _USE_SKYLIGHT
// Lighting captured from the sky. The buffer contains the spherical harmonics of red, green and blue: first the factors of x,
// y, z and 1 for each channel, then those of xy, yz, zz and zx, and last the factors of xx - yy for all three.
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

vec3 GlobalReflection(vec3 direction, float roughness)
{
    float level = roughness * (1.7 - 0.7 * roughness) * float(textureQueryLevels(SkylightCaptureReflection) - 1);
    return textureLod(SkylightCaptureReflection, direction, level).rgb;
}
#else
vec3 AmbientLight(vec3 n)
{
    vec3 light = _AmbientProbe[0].rgb + _AmbientProbe[1].rgb * n.y + _AmbientProbe[2].rgb * n.z + _AmbientProbe[3].rgb * n.x
        + _AmbientProbe[4].rgb * (n.x * n.y) + _AmbientProbe[5].rgb * (n.y * n.z)
        + _AmbientProbe[6].rgb * (3.0 * n.z * n.z - 1.0)
        + _AmbientProbe[7].rgb * (n.x * n.z) + _AmbientProbe[8].rgb * (n.x * n.x - n.y * n.y);
    return max(light, vec3(0.0));
}

vec3 GlobalReflection(vec3 direction, float roughness)
{
    float level = roughness * (1.7 - 0.7 * roughness) * (_ReflectionParams.y - 1.0);
    return textureLod(_ReflectionCube, direction, level).rgb * _ReflectionParams.x;
}
#endif

#ifdef _REFLECTION_BOXES
// Reflection probes with boxes in which they replace the global reflection. Later probes cover earlier ones.
layout(std140) uniform ReflectionBoxes
{
    vec4 _ReflectionBoxLowest[4]; // the minimum corner, and the intensity
    vec4 _ReflectionBoxHighest[4]; // the maximum corner, and the number of mip levels
    vec4 _ReflectionBoxOrigin[4]; // the capture position
};

uniform samplerCube _ReflectionBoxCube0, _ReflectionBoxCube1, _ReflectionBoxCube2, _ReflectionBoxCube3;

vec3 BoxReflection(int box, vec3 direction, float roughness)
{
    float level = roughness * (1.7 - 0.7 * roughness) * (_ReflectionBoxHighest[box].w - 1.0);
    vec4 color = box == 0 ? textureLod(_ReflectionBoxCube0, direction, level)
        : box == 1 ? textureLod(_ReflectionBoxCube1, direction, level)
        : box == 2 ? textureLod(_ReflectionBoxCube2, direction, level)
        : textureLod(_ReflectionBoxCube3, direction, level);
    return color.rgb * _ReflectionBoxLowest[box].w;
}

vec3 Reflection(vec3 position, vec3 direction, float roughness)
{
    vec3 color = GlobalReflection(direction, roughness);
    for (int i = 0; i < 4; i++)
    {
        vec3 below = position - _ReflectionBoxLowest[i].xyz, above = _ReflectionBoxHighest[i].xyz - position;
        vec3 inside = min(below, above);
        float depth = min(inside.x, min(inside.y, inside.z));
        if (depth <= 0.0)
            continue;
        vec3 sampleDirection = direction;
#ifdef _REFLECTION_PROBE_BOX_PROJECTION
        // Find the point where the reflected ray leaves the box, relative to the capture position.
        vec3 ends = mix(-below, above, step(0.0, direction)) / direction;
        sampleDirection = position + direction * min(ends.x, min(ends.y, ends.z)) - _ReflectionBoxOrigin[i].xyz;
#endif
#ifdef _REFLECTION_PROBE_BLENDING
        const float Border = 1.0;
        color = mix(color, BoxReflection(i, sampleDirection, roughness), min(depth / Border, 1.0));
#else
        color = BoxReflection(i, sampleDirection, roughness);
#endif
    }
    return color;
}
#else
vec3 Reflection(vec3 position, vec3 direction, float roughness) { return GlobalReflection(direction, roughness); }
#endif
