// Lights the object in one go. The shader gives the pass its name, its tag and its fixed state.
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
    color = vec4(ThroughAir(Light(s, p.position), p.position), s.alpha);
#ifdef GLASSY
    // Seen at a slant, a clear surface hides what is behind it under its reflection.
    float slant = 1.0 - clamp(dot(s.normal, ToEye(p.position)), 0.0, 1.0);
    color.a = mix(color.a, 1.0, (0.04 + 0.96 * pow(slant, 5.0)) * s.smoothness);
#endif
}
