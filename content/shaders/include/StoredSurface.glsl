// Reads the surface of the current pixel from the textures of GBuffer.glsl. Include Camera.glsl and Surface.glsl first.
#include "GBufferPacking.glsl"

uniform sampler2D GBufferAlbedoMaterialFlagID;
uniform sampler2D GBufferDepthOcclusionID;
uniform sampler2D GBufferNormalMetallicSmoothnessID;
uniform sampler2D GBufferLightLayerID;

Surface ReadStoredSurface(out vec3 position)
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 depth = texelFetch(GBufferDepthOcclusionID, pixel, 0);
    vec4 offset = _ScreenToWorld[1] * vec4(gl_FragCoord.xy, UnpackDepth(depth.rgb), 1.0);
    position = _WorldSpaceCameraPos.xyz + offset.xyz / offset.w;
    vec4 shape = texelFetch(GBufferNormalMetallicSmoothnessID, pixel, 0);
    float metallic;
    vec3 normal = UnpackNormalAndMetallic(shape.rgb, metallic);
    vec4 albedo = texelFetch(GBufferAlbedoMaterialFlagID, pixel, 0);
    Surface s = NewSurface(UnpackAlbedo(albedo.rgb), 1.0, normal);
    s.metallic = metallic;
    s.smoothness = shape.a;
    s.occlusion = depth.a;
    s.shade = 1.0 - albedo.a;
    return s;
}

// Returns whether the light and the surface share a layer.
bool SharesLayer(uint layers)
{
    return !_LIGHT_LAYERS || (uint(texelFetch(GBufferLightLayerID, ivec2(gl_FragCoord.xy), 0).r * 255.0 + 0.5) & layers) != 0u;
}
