// A fading still image of a character. It is brightest at the outline.
@property float _Opacity = 1
@property float _Rim = 2 // how narrow the outline is; 0 fills the shape evenly
@include "EffectShader.glsl"
#define OF_FIGURE
@include "passes/Effect.glsl"

void main() { ShowEffect(vec4(vec3(1.0), _Opacity * pow(1.0 - Facing(), _Rim))); }
