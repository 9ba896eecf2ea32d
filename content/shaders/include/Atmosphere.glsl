// The tables of the sky, and where in them a question finds its answer. Lengths are in kilometres from the middle of the planet.
uniform float BottomRadiusKm;
uniform float TopRadiusKm;
uniform mat4 SkyViewLutReferential; // directions of the world as north, up and east
uniform sampler2D TransmittanceLutTexture;
uniform sampler2D SkyViewLutTexture;

const float Pi = 3.14159265;

// The ends of a table lie in the middles of its outermost texels, so that nothing is read from beyond them.
vec2 TexelCentres(vec2 place, vec2 size) { return (place * (size - 1.0) + 0.5) / size; }
vec2 BetweenCentres(vec2 uv, vec2 size) { return clamp((uv * size - 0.5) / (size - 1.0), 0.0, 1.0); }

// The share of the light from space that arrives at a height, by the cosine between its direction and up.
vec3 Transmittance(float height, float up)
{
    float level = sqrt(max((height - BottomRadiusKm) * (height + BottomRadiusKm), 0.0)); // as far as the horizon
    float farthest = sqrt((TopRadiusKm - BottomRadiusKm) * (TopRadiusKm + BottomRadiusKm));
    float way = sqrt(max(height * height * (up * up - 1.0) + TopRadiusKm * TopRadiusKm, 0.0)) - height * up;
    float nearest = TopRadiusKm - height;
    vec2 place = clamp(vec2((way - nearest) / (level + farthest - nearest), level / farthest), 0.0, 1.0);
    vec3 light = textureLod(TransmittanceLutTexture, TexelCentres(place, vec2(textureSize(TransmittanceLutTexture, 0))), 0.0).rgb;
    // The planet's edge covers the sun little by little.
    float edge = -sqrt(max(1.0 - BottomRadiusKm * BottomRadiusKm / (height * height), 0.0));
    return light * smoothstep(-0.005, 0.005, up - edge);
}

// The table of the sky has most of its rows near the horizon, and most of its columns near the sun; the other half of the sky is the same.
vec2 SkyPlace(vec3 way, vec3 sun)
{
    float angle = asin(clamp(way.y, -1.0, 1.0)) * (2.0 / Pi);
    float lengths = dot(way.xz, way.xz) * dot(sun.xz, sun.xz);
    float aside = lengths > 1e-10 ? dot(way.xz, sun.xz) * inversesqrt(lengths) : 1.0;
    return vec2(sqrt(clamp(0.5 - 0.5 * aside, 0.0, 1.0)), 0.5 + 0.5 * sign(angle) * sqrt(abs(angle)));
}

// The light that the air sends from a direction of the world.
vec3 SkyLight(vec3 way, vec3 toSun)
{
    mat3 axes = mat3(SkyViewLutReferential);
    vec2 place = SkyPlace(axes * way, axes * toSun);
    return textureLod(SkyViewLutTexture, TexelCentres(place, vec2(textureSize(SkyViewLutTexture, 0))), 0.0).rgb;
}
