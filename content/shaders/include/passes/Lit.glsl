// Lights the object in a single pass. The shader defines the name, the tag and the render state of the pass.
@include "passes/Points.glsl"

@fragment
#include "Lighting.glsl"
out vec4 color;

void main()
{
    Point p = ReadPoint();
    CutOut(p);
    Surface s = ReadSurface(p);
#ifdef TRANSPARENT_SHADOW_RECEIVER
    color = vec4(s.albedo, s.alpha);
    return;
#endif
    color = vec4(ApplyAir(LightSurface(s, p.position), p.position), s.alpha);
#ifdef GLASSY
    // At flat angles, the reflection hides what is behind a clear surface.
    float slant = 1.0 - clamp(dot(s.normal, ToCamera(p.position)), 0.0, 1.0);
    color.a = mix(color.a, 1.0, (0.04 + 0.96 * pow(slant, 5.0)) * s.smoothness);
#endif
}
