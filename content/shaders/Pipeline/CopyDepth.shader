// Copies "_CameraDepthAttachment" into a depth texture.
@pass CopyDepth
@include "FullScreen.glsl"
@depth Always write
uniform sampler2D _CameraDepthAttachment;

void main() { gl_FragDepth = texture(_CameraDepthAttachment, uv).r; }
