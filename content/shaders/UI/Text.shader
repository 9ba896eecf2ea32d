// Letters in the colours of the vertices.
@queue Transparent
@property texture2D _MainTex = clear
@include "UI.glsl"

@pass Letters
@include "passes/UI.glsl"
#include "Letters.glsl"

void main() { color = InPlace(vec4(tint.rgb, tint.a * Opacity(Covered(_MainTex, uv), tint.rgb))); }
