// The vertex stage of passes that work on a whole picture: one triangle over the target, and the place in the picture. The
// pass comes before, the fragment stage after it.
@cull off
@depth off

@vertex
#include "Vertex.glsl"
out vec2 uv;

void main()
{
    uv = inPosition.xy * 0.5 + 0.5;
    gl_Position = vec4(inPosition.xy, 0.0, 1.0);
}

@fragment
in vec2 uv;
