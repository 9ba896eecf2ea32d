// The vertex stage of full-screen passes. It covers the target and passes the position in the texture as "uv". Include
// Camera.glsl before it, and add the fragment stage after it.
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
