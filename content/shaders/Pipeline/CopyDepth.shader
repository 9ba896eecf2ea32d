// Copies "_CameraDepthAttachment" into a depth texture.
#include "Camera.glsl"

@pass CopyDepth
@depth Always write
@include "FullScreen.glsl"
uniform sampler2D _CameraDepthAttachment;

void main() { gl_FragDepth = texture(_CameraDepthAttachment, uv).r; }
