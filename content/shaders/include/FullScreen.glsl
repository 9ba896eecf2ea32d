// The vertex stage of passes that work on a whole picture: whatever covers the target, and the place in the picture. Needs
// Camera.glsl before it; the fragment stage comes after it.
@cull off

@vertex
#include "Vertex.glsl"
out vec2 uv;

void main()
{
    vec4 corner = _ViewProjectionMatrix * vec4(inPosition, 1.0);
    uv = corner.xy * 0.5 + 0.5;
    gl_Position = vec4(corner.xy, 0.0, 1.0);
}

@fragment
in vec2 uv;
