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

vec3 Reflection(vec3 direction, float roughness)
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

vec3 Reflection(vec3 direction, float roughness)
{
    float level = roughness * (1.7 - 0.7 * roughness) * (_ReflectionParams.y - 1.0);
    return textureLod(_ReflectionCube, direction, level).rgb * _ReflectionParams.x;
}
#endif
