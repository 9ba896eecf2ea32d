// An image that is transparent where its mask is scratched.
@queue Transparent
@property texture2D _MainTex = white
@property texture2D _MaskTex = black
@include "UI.glsl"

@pass Picture
@include "passes/UI.glsl"

void main()
{
    color = texture(_MainTex, uv) * tint;
    color.a *= 1.0 - texture(_MaskTex, uv).r;
}
