// Creates the color table for LDR grading, whose input are display colors. The Uber shader applies it.
#include "Camera.glsl"

@pass Table
@depth off
@include "FullScreen.glsl"
#include "Grading.glsl"
out vec4 color;

void main()
{
    vec3 light = ApplyCurves(ApplyGrading(SrgbToLinear(LutTexel(_Lut_Params.x))));
    color = vec4(LinearToSrgb(clamp(light, 0.0, 1.0)), 1.0);
}
