// Text in the colors of its vertices, with icons from a separate texture.
@queue Transparent
@property texture2D _MainTex = clear
@property texture2D _EmojiTex = clear
@include "UI.glsl"

@pass Letters
@include "passes/UI.glsl"
#include "Letters.glsl"

void main()
{
    if (uv1.xy != vec2(0.0))
        color = texture(_EmojiTex, uv1.xy) * tint;
    else
        color = vec4(tint.rgb, tint.a * Opacity(Coverage(_MainTex, uv), tint.rgb));
    color = ApplySceneAir(color);
}
