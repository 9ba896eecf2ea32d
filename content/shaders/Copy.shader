// Copies a texture over the whole target, scaled.
@property texture2D _MainTex = black

@pass Copy
@cull off
@depth off

@vertex
#include "Vertex.glsl"
#include "Camera.glsl"
out vec2 uv;
void main()
{
    uv = inUV0.xy;
    gl_Position = _ViewProjectionMatrix * vec4(inPosition, 1);
}

@fragment
in vec2 uv;
out vec4 color;
void main() { color = texture(_MainTex, uv); }
