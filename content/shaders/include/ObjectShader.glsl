// The start of all object shaders. After this include, the shader defines three functions:
//     vec3 MovedVertex(vec3 position)   returns the world position of a vertex after wind or waves
//     void CutOut(Point p)              discards transparent pixels
//     Surface ReadSurface(Point p)      returns the surface properties
// Then it includes its passes from the files in passes/.
@property float _Cull = 2 // the culled side: 1 front, 2 back, 0 none
@switches _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT _ADDITIONAL_LIGHTS _ADDITIONAL_LIGHT_SHADOWS
@switches NO_LAMPS _NO_MAIN_LIGHT _LIGHT_LAYERS _CASTING_PUNCTUAL_LIGHT_SHADOW _SCENE_COVER
@switches IN_FOG ApplyVolumetricFog UNEVEN_AIR CLOUD_SHADE
// TRANSPARENT_SHADOW_RECEIVER: the lit passes write the color of transparent objects to _TransparentColorTex, for colored
// shadows. _TRANSPARENT_SHADOWS, _TRANSPARENT_LAMP_SHADOWS: this texture is available for the sun or for spot lights.
@keywords _USE_SKYLIGHT _LIGHT_COOKIES _SSPRENABLE TRANSPARENT_SHADOW_RECEIVER _TRANSPARENT_SHADOWS _TRANSPARENT_LAMP_SHADOWS
@keywords _REFLECTION_BOXES _REFLECTION_PROBE_BLENDING _REFLECTION_PROBE_BOX_PROJECTION
#include "Camera.glsl"
#include "Time.glsl"
#include "Object.glsl"
#include "Lights.glsl"
#include "Surface.glsl"
#include "Air.glsl"
#include "Weather.glsl"

// A surface point, interpolated from the vertices.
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

// Returns the world normal for a normal map value. Back faces use the reversed normal.
vec3 MappedNormal(Point p, vec3 mapped)
{
    vec3 bitangent = cross(p.normal, p.tangent.xyz) * p.tangent.w;
    vec3 n = normalize(mapped.x * p.tangent.xyz + mapped.y * bitangent + mapped.z * p.normal);
    return gl_FrontFacing ? n : -n;
}
#endif
