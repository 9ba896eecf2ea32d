// The start of character shaders, before "LitSurface.glsl". A character can fade out completely and can have its own light.
// Scenes can change the ambient light, the shadows and the reflections of all characters.
@property vector _CustomLightPosition = 0 0 0 0
@property vector _CustomLightDirection = 0 0 0 0 // the direction in which the light shines
@property float _Skin = 0 // 1 for skin, whose shadows can be lighter
@switches USE_ADD_CUSTOM_LIGHT _FIGURE_AMBIENT _FIGURE_SHADOWS
@keywords USE_BLEND_REFLECT_SPEC_CUBEMAP
@include "ObjectShader.glsl"
#include "Pattern.glsl"
#define FIGURE
#ifndef VERTEX
// Discards as many pixels as the character is transparent. This needs no sorting, and hidden parts stay hidden.
void FadeAway()
{
    if (_BaseColor.a < 1.0 && Dither() >= _BaseColor.a)
        discard;
}
#endif
