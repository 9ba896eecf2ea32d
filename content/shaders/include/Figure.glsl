// What shaders of figures begin with, before "LitSurface.glsl". A figure can fade away as a whole, and have a lamp that lights
// nothing else. Scenes can give all of them more light from all around, fainter shadows, and something else to mirror.
@property vector _CustomLightPosition = 0 0 0 0
@property vector _CustomLightDirection = 0 0 0 0 // where it shines
@property float _Skin = 0 // 1: on a stage its shadows are those of skin
@switches USE_ADD_CUSTOM_LIGHT _FIGURE_AMBIENT _FIGURE_SHADOWS
@keywords USE_BLEND_REFLECT_SPEC_CUBEMAP
@include "ObjectShader.glsl"
#include "Pattern.glsl"
#define FIGURE
#ifndef VERTEX
// Leaves out as many points as the figure is transparent: so it needs no order, and hides itself.
void FadeAway()
{
    if (_BaseColor.a < 1.0 && Pattern() >= _BaseColor.a)
        discard;
}
#endif
