// Tables of colours lie in one row of squares: red runs in a square, green upwards, blue from square to square.

// All light from 0 to about 58, spread out as the eye tells it apart.
const float LogCut = 0.011361, LogA = 5.555556, LogB = 0.047996, LogC = 0.244161, LogD = 0.386036, LogE = 5.301883, LogF = 0.092819;

vec3 LightToLog(vec3 x)
{
    return mix(LogE * x + LogF, LogC * (log2(max(LogA * x + LogB, 1e-5)) * 0.30103) + LogD, step(LogCut, x));
}

vec3 LogToLight(vec3 x)
{
    return mix((x - LogF) / LogE, (exp2((x - LogD) / (LogC * 0.30103)) - LogB) / LogA, step(LogE * LogCut + LogF, x));
}

// The colours that a display shows, as numbers that are evenly spaced to the eye.
vec3 LightToSeen(vec3 x) { return mix(x * 12.92, 1.055 * pow(max(x, 1e-5), vec3(1.0 / 2.4)) - 0.055, step(0.0031308, x)); }

vec3 SeenToLight(vec3 x) { return mix(x / 12.92, pow((x + 0.055) / 1.055, vec3(2.4)), step(0.04045, x)); }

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
