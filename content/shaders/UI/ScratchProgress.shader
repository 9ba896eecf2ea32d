// Measures the scratched fraction of a mask.
@property texture2D _MainTex = black

@pass Progress
@include "Scratched.glsl"

float CountedWeight(vec2 position) { return 1.0; }
