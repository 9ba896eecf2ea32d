// Adds the shape of a brush to a mask, or subtracts it.
@property texture2D _MainTex = white
@property int _BlendOpValue = 0

@pass Brush
@cull off
@depth off
@blend One One
@blendop _BlendOpValue

@vertex
#include "Vertex.glsl"
#include "Camera.glsl"
out vec2 uv;
void main()
{
    uv = inUV0.xy;
    gl_Position = _ViewProjectionMatrix * vec4(inPosition, 1.0);
}

@fragment
in vec2 uv;
out vec4 color;
void main()
{
    vec4 brush = texture(_MainTex, uv);
    color = vec4(brush.r * brush.a);
}
