// Copies textures into their areas of an atlas.
uniform vec4 _Part; // scale and offset of the part of the source that is copied
uniform float _Level;
uniform int _OnlyChannel; // the channel with the brightness of a texture without colors, or -1 for a texture with colors

#ifdef VERTEX
out vec2 uv;
void main()
{
    vec2 corner = vec2(gl_VertexID == 2, gl_VertexID == 1) * 2;
    uv = corner * _Part.xy + _Part.zw;
    gl_Position = vec4(corner * 2 - 1, 0, 1);
}
#else
in vec2 uv;
out vec4 color;
vec4 Colored(vec4 texel) { return _OnlyChannel < 0 ? texel : vec4(texel[_OnlyChannel].xxx, texel.a); }
#endif

@pass Picture
@depth off
@vertex
@fragment
uniform sampler2D _Source;
void main() { color = Colored(textureLod(_Source, uv, _Level)); }

@pass Cube
@depth off
@vertex
@fragment
#include "Folding.glsl"
uniform samplerCube _SourceCube;
void main() { color = Colored(textureLod(_SourceCube, UnfoldDirection(uv * 2 - 1), _Level)); }
