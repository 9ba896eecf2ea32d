// Encodes surfaces in the 8-bit textures of the deferred path: see GBuffer.glsl.
#include "Folding.glsl"

// Albedo is stored as its square root, which gives more precision to dark colors.
vec3 PackAlbedo(vec3 albedo) { return sqrt(clamp(albedo, 0.0, 1.0)); }
vec3 UnpackAlbedo(vec3 texel) { return texel * texel; }

// Encodes a depth from 0 to 1 in three bytes.
vec3 PackDepth(float depth)
{
    uint bits = uint(clamp(depth, 0.0, 1.0) * 16777215.0 + 0.5);
    return vec3(bits >> 16, (bits >> 8) & 255u, bits & 255u) / 255.0;
}

float UnpackDepth(vec3 texel)
{
    uvec3 bytes = uvec3(texel * 255.0 + 0.5);
    return float((bytes.x << 16) | (bytes.y << 8) | bytes.z) / 16777215.0;
}

vec3 PackNormalAndMetallic(vec3 normal, float metallic)
{
    uvec2 n = uvec2((FoldDirection(normal) * 0.5 + 0.5) * 1023.0 + 0.5);
    uint bits = (n.x << 14) | (n.y << 4) | uint(clamp(metallic, 0.0, 1.0) * 15.0 + 0.5);
    return vec3(bits >> 16, (bits >> 8) & 255u, bits & 255u) / 255.0;
}

vec3 UnpackNormalAndMetallic(vec3 texel, out float metallic)
{
    uvec3 bytes = uvec3(texel * 255.0 + 0.5);
    uint bits = (bytes.x << 16) | (bytes.y << 8) | bytes.z;
    metallic = float(bits & 15u) / 15.0;
    return UnfoldDirection(vec2(bits >> 14, (bits >> 4) & 1023u) / 1023.0 * 2.0 - 1.0);
}
