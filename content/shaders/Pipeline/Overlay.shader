// Shows "_MainTex" in the middle of the target, on black.
@property texture2D _MainTex = black
@property vector _Size = 1 1 0 0
#include "Camera.glsl"
@include "DisplayColor.glsl"

@pass Overlay
@depth off
@include "FullScreen.glsl"
out vec4 color;

void main()
{
    vec2 place = (uv - 0.5) / _Size.xy + 0.5;
    bool isInside = all(greaterThanEqual(place, vec2(0.0))) && all(lessThanEqual(place, vec2(1.0)));
    color = vec4(isInside ? ForDisplay(texture(_MainTex, place).rgb) : vec3(0.0), 1.0);
}
