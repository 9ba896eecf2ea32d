// Makes the table in which the last effect looks up what grading and tone curve make of any light.
@switches _TONEMAP_ACES _TONEMAP_NEUTRAL _TONEMAP_PREACES _TONEMAP_MARMOSETACES
#include "Camera.glsl"

@pass Table
@depth off
@colormask RGB // nobody reads the rest, and the software driver compiles a pass that overwrites everything twice
@include "FullScreen.glsl"
#include "Grading.glsl"
#include "ToneCurves.glsl"
out vec4 color;

void main()
{
    vec3 light = Graded(LogToLight(LutTexel(_Lut_Params.x)));
    if (_TONEMAP_ACES)
        light = ToneACES(light);
    else if (_TONEMAP_NEUTRAL)
        light = ToneNeutral(light);
    else if (_TONEMAP_PREACES)
        light = TonePreACES(light);
    else if (_TONEMAP_MARMOSETACES)
        light = ToneMixedACES(light);
    color = vec4(Curved(light), 1.0);
}
