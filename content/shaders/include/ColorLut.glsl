// Tables of colours lie in one row of squares: red runs in a square, green upwards, blue from square to square.
#include "SeenColors.glsl"

// All light from 0 to 64, spread out as the eye tells it apart. Black is a colour of the table itself.
const float Finest = 200.0, Range = 13.64397;

vec3 LightToLog(vec3 light) { return log2(1.0 + Finest * max(light, 0.0)) / Range; }

vec3 LogToLight(vec3 place) { return (exp2(place * Range) - 1.0) / Finest; }

#ifndef VERTEX
// The colour that a texel of a table with so many steps stands for.
vec3 LutTexel(float size)
{
    ivec2 place = ivec2(gl_FragCoord.xy);
    int steps = int(size);
    return vec3(place.x % steps, place.y, place.x / steps) / (size - 1.0);
}

// table: 1 / steps squared, 1 / steps, steps - 1
vec3 LookUp(sampler2D lut, vec3 color, vec3 table)
{
    vec3 place = clamp(color, 0.0, 1.0) * table.z;
    float square = floor(place.b);
    vec2 at = (place.rg + 0.5) * table.xy;
    at.x += square * table.y;
    return mix(texture(lut, at).rgb, texture(lut, at + vec2(table.y, 0.0)).rgb, place.b - square);
}
#endif
