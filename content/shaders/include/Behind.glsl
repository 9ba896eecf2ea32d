// Both stages of a pass that covers the whole scene, up to the fragment main(). "uv" is the screen position, and ViewRay
// returns the vector from the camera to the visible surface. Include Camera.glsl first.
//
// With software rendering, reading uniforms in each pixel is expensive. Therefore the vertex stage computes values that are
// constant over the screen. A pass adds its own values with a statement in the macro SET_CONSTANTS.
@cull off

@vertex
#include "Vertex.glsl"
out vec2 uv;
out vec4 farPoint; // the vector to the far plane in homogeneous coordinates
flat out vec4 farPointChange; // the change of this vector with the depth

vec4 FromCamera(vec4 position) { return vec4(position.xyz - _WorldSpaceCameraPos.xyz * position.w, position.w); }

void main()
{
    vec4 corner = _ViewProjectionMatrix * vec4(inPosition, 1.0);
    uv = corner.xy * 0.5 + 0.5;
    farPoint = FromCamera(nbrp_MatrixInvVP * vec4(corner.xy, 1.0, 1.0));
    farPointChange = FromCamera(nbrp_MatrixInvVP[2] * 2.0);
    gl_Position = vec4(corner.xy, 0.0, 1.0);
#ifdef SET_CONSTANTS
    SET_CONSTANTS;
#endif
}

@fragment
in vec2 uv;
in vec4 farPoint;
flat in vec4 farPointChange;
uniform sampler2D _CameraDepthTexture;

float DepthAt(vec2 uv) { return textureLod(_CameraDepthTexture, uv, 0.0).r; }

vec3 ViewRay(float depth)
{
    vec4 ray = farPoint + farPointChange * (depth - 1.0);
    return ray.xyz / ray.w;
}
