// The light from all around: the ambient probe for matte surfaces, the reflection of the surroundings for shiny ones.
layout(std140) uniform Environment
{
    vec4 _AmbientProbe[9];
    vec4 _ReflectionParams; // strength, levels of the cube; no cube: 0 levels
};

uniform samplerCube _ReflectionCube;

vec3 AmbientLight(vec3 n)
{
    vec3 light = _AmbientProbe[0].rgb + _AmbientProbe[1].rgb * n.y + _AmbientProbe[2].rgb * n.z + _AmbientProbe[3].rgb * n.x
        + _AmbientProbe[4].rgb * (n.x * n.y) + _AmbientProbe[5].rgb * (n.y * n.z) + _AmbientProbe[6].rgb * (3.0 * n.z * n.z - 1.0)
        + _AmbientProbe[7].rgb * (n.x * n.z) + _AmbientProbe[8].rgb * (n.x * n.x - n.y * n.y);
    return max(light, vec3(0.0));
}

vec3 Reflection(vec3 direction, float roughness)
{
    if (_ReflectionParams.y == 0.0)
        return AmbientLight(direction) * _ReflectionParams.x;
    float level = roughness * (1.7 - 0.7 * roughness) * (_ReflectionParams.y - 1.0);
    return textureLod(_ReflectionCube, direction, level).rgb * _ReflectionParams.x;
}
