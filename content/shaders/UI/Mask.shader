// Writes the shape of an image to the stencil, regardless of its color.
@queue Transparent
@property texture2D _MainTex = white
@include "UI.glsl"

@pass Shape
@colormask 0
@include "passes/UI.glsl"

void main()
{
    color = texture(_MainTex, uv) * vec4(tint.rgb, 1.0);
    if (color.a < 0.5)
        discard;
}
