// An image with a tint color.
@queue Transparent
@property texture2D _MainTex = clear
@include "UI.glsl"

@pass Picture
@include "passes/UI.glsl"

void main() { color = ApplySceneAir(texture(_MainTex, uv) * tint); }
