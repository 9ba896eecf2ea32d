// Both stages of a pass that lies over the whole scene, up to its main(): uv is the place in the picture, and WayTo leads from the eye to
// what is seen there. Needs Camera.glsl before it.
//
// Where the processor draws, reading a uniform in every pixel costs more than most of what is done with it. So the vertices bring what is
// the same everywhere; a pass brings more by a statement BRING, which it defines for its vertex stage.
@cull off

@vertex
#include "Vertex.glsl"
out vec2 uv;
out vec4 farthest; // the way to the far plane, as a fraction
flat out vec4 further; // how it grows with the depth

vec4 FromEye(vec4 place) { return vec4(place.xyz - _WorldSpaceCameraPos.xyz * place.w, place.w); }

void main()
{
    vec4 corner = _ViewProjectionMatrix * vec4(inPosition, 1.0);
    uv = corner.xy * 0.5 + 0.5;
    farthest = FromEye(nbrp_MatrixInvVP * vec4(corner.xy, 1.0, 1.0));
    further = FromEye(nbrp_MatrixInvVP[2] * 2.0);
    gl_Position = vec4(corner.xy, 0.0, 1.0);
#ifdef BRING
    BRING;
#endif
}

@fragment
in vec2 uv;
in vec4 farthest;
flat in vec4 further;
uniform sampler2D _CameraDepthTexture;

float DepthAt(vec2 uv) { return textureLod(_CameraDepthTexture, uv, 0.0).r; }

vec3 WayTo(float depth)
{
    vec4 way = farthest + further * (depth - 1.0);
    return way.xyz / way.w;
}
