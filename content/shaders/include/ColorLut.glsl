// Functions for color lookup tables. A table is a row of squares: red increases to the right in each square, green upwards, and
// blue from square to square.
#include "SeenColors.glsl"

// A logarithmic scale for light from 0 to 64, with steps that look even. Black is an exact table entry.
const float LogScale = 200.0, LogRange = 13.64397;

vec3 LightToLog(vec3 light) { return log2(1.0 + LogScale * max(light, 0.0)) / LogRange; }

vec3 LogToLight(vec3 value) { return (exp2(value * LogRange) - 1.0) / LogScale; }

#ifndef VERTEX
// Returns the color that the current texel of a table represents. "size" is the number of steps per channel.
vec3 LutTexel(float size)
{
    ivec2 texel = ivec2(gl_FragCoord.xy);
    int steps = int(size);
    return vec3(texel.x % steps, texel.y, texel.x / steps) / (size - 1.0);
}

// Looks up a color. table: 1 / steps squared, 1 / steps, steps - 1.
vec3 LookUp(sampler2D lut, vec3 color, vec3 table)
{
    vec3 position = clamp(color, 0.0, 1.0) * table.z;
    float square = floor(position.b);
    vec2 uv = (position.rg + 0.5) * table.xy;
    uv.x += square * table.y;
    return mix(texture(lut, uv).rgb, texture(lut, uv + vec2(table.y, 0.0)).rgb, position.b - square);
}
#endif
