// Writes the surface to the textures of the deferred path, together with its emission and ambient light.
// Pipeline/DeferredLights adds the other lights.
@pass GBuffer
@tag LightMode UniversalGBuffer
@cull _Cull
@include "passes/Points.glsl"

@fragment
#include "Lighting.glsl"
#include "GBuffer.glsl"
#include "GBufferPacking.glsl"

void main()
{
    Point p = ReadPoint();
    CutOut(p);
    Surface s = ReadSurface(p);
    vec3 toCamera = ToCamera(p.position);
    vec3 light = s.emission + Ambient(s, p.position, toCamera) + CustomLight(s, p.position, toCamera);
    gbufferColor = vec4(ApplyAir(light, p.position), 1.0);
    gbufferAlbedo = vec4(PackAlbedo(s.albedo), 1.0 - s.shade);
    gbufferDepth = vec4(PackDepth(gl_FragCoord.z), s.occlusion);
    gbufferNormal = vec4(PackNormalAndMetallic(s.normal, s.metallic), s.smoothness);
    gbufferLayers = float(Object().renderingLayerMask & 255u) / 255.0;
}
