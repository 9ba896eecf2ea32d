// What the air between a thing and the eye does to the thing's light. All that is drawn into the picture of the scene sends its light
// through here, from its own place, transparent things as well. Needs Camera.glsl before it.

layout(std140) uniform Air
{
    vec4 _Haze; // the light of the air itself; how fast other light is lost, as an exponent of 2 for each unit of the way. Zero: clear
};

// rgb: the light that the air adds on the way; a: the share of the thing's own light that arrives.
vec4 AirBefore(vec3 position)
{
    float left = exp2(distance(position, _WorldSpaceCameraPos.xyz) * _Haze.a);
    return vec4(_Haze.rgb * (1.0 - left), left);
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
