// Marks objects for the radial blur. The mark can fade out with the height above the object's origin and with the horizontal
// distance.
@include "ObjectShader.glsl"
#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#endif

@pass Mask
@depth LessEqual keep
@offset -1 -1
@cull _Cull
@include "passes/Points.glsl"

@fragment
uniform float _BlurRange, _BlurAreaHeight;
out vec4 color;

void main()
{
    vec3 offset = pointPosition - ObjectToWorld()[3].xyz;
    float mark = 1.0;
    if (_BlurAreaHeight > 0.0)
        mark *= 1.0 - smoothstep(0.7, 1.0, offset.y / _BlurAreaHeight);
    if (_BlurRange > 0.0)
        mark *= 1.0 - smoothstep(0.7, 1.0, length(offset.xz) / _BlurRange);
    color = vec4(mark);
}
