// Smoke, flames and sparks, as drawn by a ParticleRenderer.
@property texture2D _BaseMap = white
@include "EffectShader.glsl"
@include "passes/Effect.glsl"

void main() { ShowEffect(texture(_BaseMap, effectUV)); }
