// Tone mapping curves. They compress the light of a scene to the range from 0 to 1.
vec3 ToneACES(vec3 x) { return clamp((x * (2.51 * x + 0.03)) / (x * (2.43 * x + 0.59) + 0.14), 0.0, 1.0); }

vec3 NeutralCurve(vec3 x) { return (x * (0.2 * x + 0.0696) + 0.00544) / (x * (0.2 * x + 0.29) + 0.0816) - 0.06667; }

// Has low contrast and keeps hues. Light of 5.3 becomes white.
vec3 ToneNeutral(vec3 x)
{
    vec3 scale = 1.0 / NeutralCurve(vec3(5.3));
    return clamp(NeutralCurve(x * scale) * scale, 0.0, 1.0);
}

// The same formula with custom parameters. a: A to D. e: E, F, the light that becomes white, and the brightness of white.
vec3 ShapedCurve(vec3 x, vec4 a, vec4 e)
{
    return (x * (a.x * x + a.z * a.y) + a.w * e.x) / (x * (a.x * x + a.y) + a.w * e.y) - e.x / e.y;
}

vec3 ToneShaped(vec3 x, vec4 a, vec4 e)
{
    vec3 scale = 1.0 / ShapedCurve(vec3(e.z), a, e);
    return clamp(ShapedCurve(x * scale, a, e) * scale / e.w, 0.0, 1.0);
}

// Compresses the brightness and keeps hues. "white" is the light that becomes white.
vec3 ToneByBrightness(vec3 x, float white)
{
    float brightness = dot(x, vec3(0.2126, 0.7152, 0.0722));
    return clamp(x * (1.0 + brightness / (white * white)) / (1.0 + brightness), 0.0, 1.0);
}

// Has deep shadows and strong contrast, like a photograph.
vec3 TonePreACES(vec3 x)
{
    x = max(x - 0.004, 0.0);
    return pow((x * (6.2 * x + 0.5)) / (x * (6.2 * x + 1.7) + 0.06), vec3(2.2));
}

// The ACES curve with a mix of the color channels: bright colors become white.
vec3 ToneMixedACES(vec3 x)
{
    const mat3 mixes = mat3(0.59719, 0.076, 0.0284, 0.35458, 0.90834, 0.13383, 0.04823, 0.01566, 0.83777);
    const mat3 parts = mat3(1.60475, -0.10208, -0.00327, -0.53108, 1.10813, -0.07276, -0.07367, -0.00605, 1.07602);
    x = mixes * x;
    x = (x * (x + 0.0245786) - 0.000090537) / (x * (0.983729 * x + 0.432951) + 0.238081);
    return clamp(parts * x, 0.0, 1.0);
}
