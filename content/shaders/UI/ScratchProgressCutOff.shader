// Measures the scratched fraction of a mask, only where the image is visible.
@property texture2D _MainTex = black
@property texture2D _SourceTex = white
@property float _CutOff = 0.33

@pass Progress
@include "Scratched.glsl"

float CountedWeight(vec2 position) { return step(_CutOff, textureLod(_SourceTex, position, 0.0).a); }
