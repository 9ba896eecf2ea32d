// Lookups in the tables of the atmosphere. Lengths are in kilometers from the center of the planet.
uniform float BottomRadiusKm;
uniform float TopRadiusKm;
uniform mat4 SkyViewLutReferential; // converts world directions to the axes north, up and east
uniform sampler2D TransmittanceLutTexture;
uniform sampler2D SkyViewLutTexture;

const float Pi = 3.14159265;

// Table values are stored at texel centers. These functions map 0 to 1 to the range between the first and the last center and
// back.
vec2 ToTexelCenters(vec2 position, vec2 size) { return (position * (size - 1.0) + 0.5) / size; }
vec2 FromTexelCenters(vec2 uv, vec2 size) { return clamp((uv * size - 0.5) / (size - 1.0), 0.0, 1.0); }

// Returns the transmittance from space to a height. "up" is the cosine between the light direction and the zenith.
vec3 Transmittance(float height, float up)
{
    float horizonDistance = sqrt(max((height - BottomRadiusKm) * (height + BottomRadiusKm), 0.0));
    float maxHorizonDistance = sqrt((TopRadiusKm - BottomRadiusKm) * (TopRadiusKm + BottomRadiusKm));
    float distance = sqrt(max(height * height * (up * up - 1.0) + TopRadiusKm * TopRadiusKm, 0.0)) - height * up;
    float minDistance = TopRadiusKm - height;
    float maxDistance = horizonDistance + maxHorizonDistance;
    vec2 position = vec2((distance - minDistance) / (maxDistance - minDistance), horizonDistance / maxHorizonDistance);
    vec2 uv = ToTexelCenters(clamp(position, 0.0, 1.0), vec2(textureSize(TransmittanceLutTexture, 0)));
    vec3 light = textureLod(TransmittanceLutTexture, uv, 0.0).rgb;
    // The planet covers the sun gradually.
    float edge = -sqrt(max(1.0 - BottomRadiusKm * BottomRadiusKm / (height * height), 0.0));
    return light * smoothstep(-0.005, 0.005, up - edge);
}

// Returns the table position of a sky direction. The table has more rows near the horizon and more columns near the sun, and
// only contains one half of the symmetric sky.
vec2 SkyTablePosition(vec3 direction, vec3 sun)
{
    float angle = asin(clamp(direction.y, -1.0, 1.0)) * (2.0 / Pi);
    float lengths = dot(direction.xz, direction.xz) * dot(sun.xz, sun.xz);
    float cosAzimuth = lengths > 1e-10 ? dot(direction.xz, sun.xz) * inversesqrt(lengths) : 1.0;
    return vec2(sqrt(clamp(0.5 - 0.5 * cosAzimuth, 0.0, 1.0)), 0.5 + 0.5 * sign(angle) * sqrt(abs(angle)));
}

// Returns the light of the atmosphere from a world direction.
vec3 SkyLight(vec3 direction, vec3 toSun)
{
    mat3 axes = mat3(SkyViewLutReferential);
    vec2 position = SkyTablePosition(axes * direction, axes * toSun);
    return textureLod(SkyViewLutTexture, ToTexelCenters(position, vec2(textureSize(SkyViewLutTexture, 0))), 0.0).rgb;
}
