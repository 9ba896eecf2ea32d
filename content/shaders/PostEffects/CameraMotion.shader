// Writes the motion of static objects on the screen since the previous frame, caused by the camera, in fractions of the screen.
#include "Camera.glsl"

@pass CameraMotion
@depth off
@cull off

@vertex
void main() { gl_Position = vec4(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0, 0.0, 1.0); }

@fragment
#include "Reprojection.glsl"
uniform sampler2D _CameraDepthTexture;
out vec2 motion;

void main()
{
    vec2 uv = gl_FragCoord.xy * _ScreenSize.zw;
    motion = CameraMotion(uv, texelFetch(_CameraDepthTexture, ivec2(gl_FragCoord.xy), 0).r);
}
