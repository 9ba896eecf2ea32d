// Upscales an image to the size of the target and sharpens it.
#include "Camera.glsl"

@pass Enlarge
@depth off
@include "FullScreen.glsl"
#include "Enlarging.glsl"
out vec4 color;

void main() { color = Upscale(gl_FragCoord.xy - 0.5, uv); }

@pass Sharpen
@depth off
@include "FullScreen.glsl"
uniform sampler2D EASUTexture;
#define _SourceTex EASUTexture
#include "Sharpening.glsl"
out vec4 color;

void main()
{
    vec4 source = texture(EASUTexture, uv);
    color = vec4(SharpenByContrast(source.rgb), source.a);
}

@pass EnlargeQuickly
@depth off
@include "FullScreen.glsl"
#define ONE_EDGE
#include "Enlarging.glsl"
out vec4 color;

void main() { color = Upscale(gl_FragCoord.xy - 0.5, uv); }
