// Makes the table in which the last effect looks up what grading makes of the colours that a display shows.
#include "Camera.glsl"

@pass Table
@depth off
@include "FullScreen.glsl"
#include "Grading.glsl"
out vec4 color;

void main()
{
    vec3 light = Curved(Graded(SeenToLight(LutTexel(_Lut_Params.x))));
    color = vec4(LightToSeen(clamp(light, 0.0, 1.0)), 1.0);
}
