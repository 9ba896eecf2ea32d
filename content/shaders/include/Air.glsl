// What the air between a thing and the eye does to the thing's light. All that is drawn into the picture of the scene sends its light
// through here, from its own place, transparent things as well. Needs Camera.glsl before it.
#include "Lights.glsl"

layout(std140) uniform Air
{
    vec4 _Haze; // the light of the air itself; how fast other light is lost, as an exponent of 2 for each unit of the way. Zero: clear
    vec4 _HazeGlow; // light that the air adds to its own where one looks towards the sun
};

// rgb: the light that the air adds on the way; a: the share of the thing's own light that arrives.
vec4 AirBefore(vec3 position)
{
    vec3 way = position - _WorldSpaceCameraPos.xyz;
    float away = length(way);
    float left = exp2(away * _Haze.a);
    float towards = max(dot(way, _MainLightPosition.xyz), 0.0) / max(away, 1e-4);
    return vec4((_Haze.rgb + _HazeGlow.rgb * (towards * towards * towards)) * (1.0 - left), left);
}

vec3 ThroughAir(vec3 light, vec3 position)
{
    vec4 air = AirBefore(position);
    return light * air.a + air.rgb;
}

// The same for light that is added to what lies behind the thing, which has its own air in front of it already. hidden is the share
// of it that the thing hides, 0 for a mere glow.
vec3 ThroughAir(vec3 light, vec3 hidden, vec3 position)
{
    vec4 air = AirBefore(position);
    return light * air.a + air.rgb * hidden;
}

// That share by the blend factors of a material: 1 is One, 10 is OneMinusSrcAlpha. Where the source is multiplied by its alpha, the
// light of the air is too.
vec3 Hidden(float alpha, float srcBlend, float dstBlend)
{
    return vec3(dstBlend == 1.0 ? 0.0 : dstBlend == 10.0 && srcBlend == 1.0 ? alpha : 1.0);
}
