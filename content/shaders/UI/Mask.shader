// The shape of a picture in the stencil.
@queue Transparent
@property texture2D _MainTex = white
@include "UI.glsl"

@pass Shape
@colormask 0
@include "passes/UI.glsl"

void main()
{
    color = texture(_MainTex, uv) * tint;
    if (color.a < 0.01)
        discard;
}
