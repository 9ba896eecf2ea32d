// Writes the shape of a text to the stencil.
@queue Transparent
@property texture2D _MainTex = clear
@include "UI.glsl"

@pass Shape
@colormask 0
@include "passes/UI.glsl"
#include "Letters.glsl"

void main()
{
    color = vec4(tint.rgb, 1.0);
    if (Coverage(_MainTex, uv) < 0.5)
        discard;
}
