// A picture times a colour.
@queue Transparent
@property texture2D _MainTex = clear
@include "UI.glsl"

@pass Picture
@include "passes/UI.glsl"

void main() { color = InPlace(texture(_MainTex, uv) * tint); }
