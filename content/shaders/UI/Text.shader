// Text in the colors of its vertices.
@queue Transparent
@property texture2D _MainTex = clear
@include "UI.glsl"

@pass Letters
@include "passes/UI.glsl"
#include "Letters.glsl"

void main() { color = ApplySceneAir(vec4(tint.rgb, tint.a * Opacity(Coverage(_MainTex, uv), tint.rgb))); }
