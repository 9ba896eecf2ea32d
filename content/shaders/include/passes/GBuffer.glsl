// Stores the surface for the deferred path, with the light that does not come from lamps, as it arrives through the air. The light of
// each lamp is added to that: see Pipeline/DeferredLights.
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
    vec3 toEye = ToEye(p.position);
    gbufferColor = vec4(ThroughAir(s.emission + Ambient(s, p.position, toEye) + OwnLamp(s, p.position, toEye), p.position), 1.0);
    gbufferAlbedo = vec4(PackAlbedo(s.albedo), 1.0 - s.shade);
    gbufferDepth = vec4(PackDepth(gl_FragCoord.z), s.occlusion);
    gbufferNormal = vec4(PackNormalAndMetallic(s.normal, s.metallic), s.smoothness);
    gbufferLayers = float(Object().renderingLayerMask & 255u) / 255.0;
}
