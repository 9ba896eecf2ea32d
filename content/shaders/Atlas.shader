// Draws pictures into their places in an atlas.
uniform vec4 _Part; // scale and offset of the source that the place shows
uniform float _Level;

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
#endif

@pass Picture
@depth off
@vertex
@fragment
uniform sampler2D _Source;
void main() { color = textureLod(_Source, uv, _Level); }

@pass Cube
@depth off
@vertex
@fragment
uniform samplerCube _SourceCube;

// The octahedron around the centre, its lower half folded outwards.
vec3 Direction(vec2 place)
{
    vec3 d = vec3(place, 1 - abs(place.x) - abs(place.y));
    float fold = max(-d.z, 0);
    d.xy -= mix(vec2(-fold), vec2(fold), greaterThanEqual(d.xy, vec2(0)));
    return d;
}

void main() { color = textureLod(_SourceCube, Direction(uv * 2 - 1), _Level); }
