// Draws a texture into a part of another one. What lies beyond its edges is like them.
@property texture2D _MainTex = clear

@pass Picture
@cull off
@depth off

@vertex
#include "Vertex.glsl"
uniform mat4 _ImageMVP;
uniform vec4 _ShownPart; // scale and offset in the texture
out vec2 uv;
void main()
{
    uv = inUV0.xy * _ShownPart.xy + _ShownPart.zw;
    gl_Position = _ImageMVP * vec4(inPosition, 1.0);
}

@fragment
in vec2 uv;
out vec4 color;
void main()
{
    vec2 edge = 0.5 / vec2(textureSize(_MainTex, 0));
    color = texture(_MainTex, clamp(uv, edge, 1.0 - edge));
}
