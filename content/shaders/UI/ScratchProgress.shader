// How much of a mask is scratched.
@property texture2D _MainTex = black

@pass Progress
@include "Scratched.glsl"

float Counts(vec2 place) { return 1.0; }
