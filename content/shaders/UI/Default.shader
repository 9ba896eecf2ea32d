// A picture times a colour.
@queue Transparent
@property texture2D _MainTex = white
@include "UI.glsl"

@pass Picture
@include "passes/UI.glsl"

void main() { color = texture(_MainTex, uv) * tint; }
