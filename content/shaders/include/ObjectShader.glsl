// What every object shader begins with. After it come the shader's own functions,
//     vec3 MovedVertex(vec3 position)   a vertex's place in the world after wind or waves
//     void CutOut(Point p)              discards what is cut out
//     Surface ReadSurface(Point p)      what the surface is like
// and then the passes, from the files in passes/.
@property float _Cull = 2 // the side that is not drawn: 1 front, 2 back, 0 none
@switches _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHTS _ADDITIONAL_LIGHT_SHADOWS
@switches NO_LAMPS _NO_MAIN_LIGHT _LIGHT_LAYERS _CASTING_PUNCTUAL_LIGHT_SHADOW _SCENE_COVER IN_FOG ApplyVolumetricFog UNEVEN_AIR CLOUD_SHADE
// TRANSPARENT_SHADOW_RECEIVER: the lit passes draw into _TransparentColorTex, the colours of what lets light through into a shadow
// map; _TRANSPARENT_SHADOWS, _TRANSPARENT_LAMP_SHADOWS: that texture is there to be read, for the sun or for spot lamps.
@keywords _USE_SKYLIGHT _LIGHT_COOKIES _SSPRENABLE TRANSPARENT_SHADOW_RECEIVER _TRANSPARENT_SHADOWS _TRANSPARENT_LAMP_SHADOWS
@keywords _REFLECTION_BOXES _REFLECTION_PROBE_BLENDING _REFLECTION_PROBE_BOX_PROJECTION
#include "Camera.glsl"
#include "Time.glsl"
#include "Object.glsl"
#include "Lights.glsl"
#include "Surface.glsl"
#include "Air.glsl"
#include "Weather.glsl"

// A point of the surface, as the vertices around it say.
struct Point
{
    vec3 position; // in the world
    vec3 normal;
    vec4 tangent; // w: -1 when the bitangent is mirrored
    vec4 color;
    vec2 uv;
};

#ifdef VERTEX
#include "Vertex.glsl"

out vec3 pointPosition;
out vec3 pointNormal;
out vec4 pointTangent;
out vec4 pointColor;
out vec2 pointUV;

#ifndef POSES_VERTICES
mat4 VertexPose() { return mat4(1.0); }
mat4 VertexToWorld() { return ObjectToWorld(); }
vec4 VertexColor() { return inColor; }
#endif
#else
in vec3 pointPosition;
in vec3 pointNormal;
in vec4 pointTangent;
in vec4 pointColor;
in vec2 pointUV;

Point ReadPoint()
{
    return Point(pointPosition, normalize(pointNormal), pointTangent, pointColor, pointUV);
}

// A direction from a normal map, in the world. Back faces are lit as if they were turned round.
vec3 MappedNormal(Point p, vec3 mapped)
{
    vec3 bitangent = cross(p.normal, p.tangent.xyz) * p.tangent.w;
    vec3 n = normalize(mapped.x * p.tangent.xyz + mapped.y * bitangent + mapped.z * p.normal);
    return gl_FrontFacing ? n : -n;
}
#endif
