// How much of a mask is scratched, where the picture can be seen.
@property texture2D _MainTex = black
@property texture2D _SourceTex = white
@property float _CutOff = 0.33

@pass Progress
@include "Scratched.glsl"

float Counts(vec2 place) { return step(_CutOff, textureLod(_SourceTex, place, 0.0).a); }
