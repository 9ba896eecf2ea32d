// Creates the color table for HDR grading, which includes the tone curve. The Uber shader applies it.
@switches _TONEMAP_ACES _TONEMAP_NEUTRAL _TONEMAP_PREACES _TONEMAP_MARMOSETACES
#include "Camera.glsl"

@pass Table
@depth off
@colormask RGB // alpha is not used, and the software driver compiles a pass twice if it overwrites all channels
@include "FullScreen.glsl"
#include "Grading.glsl"
#include "ToneCurves.glsl"
out vec4 color;

void main()
{
    vec3 light = ApplyGrading(LogToLight(LutTexel(_Lut_Params.x)));
    if (_TONEMAP_ACES)
        light = ToneACES(light);
    else if (_TONEMAP_NEUTRAL)
        light = ToneNeutral(light);
    else if (_TONEMAP_PREACES)
        light = TonePreACES(light);
    else if (_TONEMAP_MARMOSETACES)
        light = ToneMixedACES(light);
    color = vec4(ApplyCurves(light), 1.0);
}
