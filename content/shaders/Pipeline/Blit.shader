// Copies "_SourceTex" over the whole target, scaled.
#include "Camera.glsl"
@include "DisplayColor.glsl"

@pass Blit
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
out vec4 color;

void main()
{
    vec4 source = texture(_SourceTex, uv);
    color = vec4(ToDisplayColor(source.rgb), source.a);
}
