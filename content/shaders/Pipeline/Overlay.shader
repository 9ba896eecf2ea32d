// Shows "_MainTex" in the center of the target, on black.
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
    vec2 position = (uv - 0.5) / _Size.xy + 0.5;
    bool isInside = all(greaterThanEqual(position, vec2(0.0))) && all(lessThanEqual(position, vec2(1.0)));
    color = vec4(isInside ? ToDisplayColor(texture(_MainTex, position).rgb) : vec3(0.0), 1.0);
}
