// A still picture of a figure that fades: brightest at its outline.
@property float _Opacity = 1
@property float _Rim = 2 // how narrow the outline is; 0 fills the figure evenly
@include "EffectShader.glsl"
#define OF_FIGURE
@include "passes/Effect.glsl"

void main() { ShowEffect(vec4(vec3(1.0), _Opacity * pow(1.0 - Facing(), _Rim))); }
