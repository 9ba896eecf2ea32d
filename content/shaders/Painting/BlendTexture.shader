// Blends a texture over another one by its alpha.
@property texture2D _MainTex = white
@property texture2D _AddTex = clear
#include "Camera.glsl"

@pass Paint
@depth off
@include "FullScreen.glsl"
out vec4 color;

void main()
{
    vec4 base = texture(_MainTex, uv);
    vec4 added = texture(_AddTex, uv);
    color = vec4(mix(base.rgb, added.rgb, added.a), base.a);
}
